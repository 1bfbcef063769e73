// Kelo with its page served by Vite, so that a change to the UI shows at once.

import path from 'node:path'
import { createServer } from 'vite'
import { buildIfStale } from './lib/build.ts'
import { runKelo } from './lib/launch.ts'
import { prepareLocalRun } from './lib/localRun.ts'
import { ROOT } from './lib/project.ts'

const PORT = 5181

const env = await prepareLocalRun()
buildIfStale()
// The browser host passes the page on from another port, so hot reload names this one.
const server = await createServer({
  server: { host: '127.0.0.1', port: PORT, strictPort: true, hmr: { clientPort: PORT } },
})
await server.listen()
process.exitCode = await runKelo({
  ...env,
  KELO_DEV_SERVER_URL: `http://127.0.0.1:${PORT}/`,
  // A migration that is being written must not reach the archive of an installed Kelo.
  KELO_USER_DATA_DIR: process.env.KELO_USER_DATA_DIR || path.join(ROOT, 'dev-profile'),
})
await server.close()
