/*
 * Prepares the environment for a local run, rebuilds if needed, starts the application detached
 * and passes on its exit code.
 */
import { buildIfStale } from './lib/build.ts'
import { runKelo } from './lib/launch.ts'
import { prepareLocalRun } from './lib/localRun.ts'

const env = await prepareLocalRun()
buildIfStale()
process.exitCode = await runKelo(env, { detached: true })
