// The three steps from sources to an installer in ./dist.

import path from 'node:path'
import { builderArgs, type ReleaseTarget } from '../feed/releaseTarget.ts'
import type { BAKED_SETTINGS } from '../lib/bakedSettings.ts'
import { VITE } from '../lib/build.ts'
import { runCommand } from '../lib/commands.ts'
import type { Log } from '../lib/pipelineStep.ts'
import { ROOT } from '../lib/project.ts'
import { ensureFfmpeg } from './ffmpegBinary.ts'
import { installPlatformPackages } from './platformPackages.ts'
import { addCppRuntime } from './windowsLibraries.ts'

const PACKAGER = path.join(ROOT, 'node_modules/electron-builder/cli.js')

/**
 * A release target says `win` where the helpers expect Node's `win32`; any other platform is
 * treated as macOS. The C++ runtime is added for Windows only.
 */
export function prepareNativeFiles({ platform, arch }: ReleaseTarget, log: Log): void {
  const system = platform === 'win' ? 'win32' : 'darwin'
  installPlatformPackages(system, arch, log)
  ensureFfmpeg(system, arch, log)
  if (system === 'win32') addCppRuntime(log)
}

/** A setting that is not given is taken from the environment. */
export function bundle(settings: Partial<typeof BAKED_SETTINGS>): void {
  // `NODE_ENV` comes after the spread, so no setting can turn this into a development build.
  runCommand(process.execPath, [VITE, 'build', '--logLevel=warn'], {
    env: { ...settings, NODE_ENV: 'production' },
  })
}

/**
 * The feed address travels in the environment, not among the arguments. `verifyBakedFeedUrl` can
 * later compare it with what the packaged app holds.
 */
export function pack({ platform, arch }: ReleaseTarget, feedUrl: string): void {
  runCommand(process.execPath, [PACKAGER, ...builderArgs(platform, arch)], {
    env: { KELO_UPDATE_FEED_URL: feedUrl },
  })
}
