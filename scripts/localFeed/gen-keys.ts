// Makes a throwaway key pair for a local update feed. The private half goes to its file alone.

import fs from 'node:fs'
import { generateUpdateKeys } from '../feed/updateSignature.ts'
import { Refusal, runStep } from '../lib/pipelineStep.ts'
import { writePrivateFile } from '../lib/privateFile.ts'

await runStep('gen-keys', ({ args: [keyFile], say }) => {
  if (!keyFile) throw new Refusal('usage: node scripts/localFeed/gen-keys.ts <private-key-file>')

  const { privateKey, publicKey } = generateUpdateKeys()
  writePrivateFile(keyFile, privateKey)
  say(`throwaway key pair generated; private key written to ${keyFile}`)
  say(`public key: ${publicKey}`)

  const { GITHUB_ENV } = process.env
  if (GITHUB_ENV) fs.appendFileSync(GITHUB_ENV, `KELO_UPDATE_PUBLIC_KEY=${publicKey}\n`)
})
