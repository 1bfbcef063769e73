// Serves a local update feed. Plain HTTP, because the application fetches signatures with a client
// that would not trust a self-signed certificate, and would then refuse for the wrong reason.

import { once } from 'node:events'
import path from 'node:path'
import { BareRefusal, runStep } from '../lib/pipelineStep.ts'
import { createFeedServer } from './feedServer.ts'
import { flagValue } from './variant.ts'

const DEFAULT_PORT = 8443

await runStep('serve-feed', async ({ args }) => {
  const folder = args.find((arg, index) => !arg.startsWith('--') && args[index - 1] !== '--port')
  const port = args.includes('--port') ? Number(flagValue(args, '--port')) : DEFAULT_PORT
  if (!folder || !Number.isInteger(port) || port < 1 || port > 65_535) {
    throw new BareRefusal(
      `usage: node scripts/localFeed/serve-feed.ts <feedRoot> [--port ${DEFAULT_PORT}] [--corrupt-sig]`,
    )
  }

  const root = path.resolve(folder)
  const corruptSig = args.includes('--corrupt-sig')
  const log = (line: string) => console.log(`${new Date().toISOString()} ${line}`)
  await once(createFeedServer({ root, corruptSig, log }).listen(port, '127.0.0.1'), 'listening')
  console.log(`Serving ${root} at http://localhost:${port}/  (loopback only)`)
  console.log(
    corruptSig
      ? 'MODE: signatures are CORRUPTED — the app must REFUSE to install.'
      : 'MODE: good signatures.',
  )
})
