// Signs a stashed variant and lays it out as a feed, through the same gate as a real release.

import fs from 'node:fs'
import path from 'node:path'
import { sha512Base64, signatureFileName } from '../../src/main/updater/signature.ts'
import { archPrefix } from '../bucket/bucketLayout.ts'
import { stableAlias } from '../feed/releaseTarget.ts'
import { extractYamlVersion } from '../feed/updateManifest.ts'
import { planWindowsSignatureUploads, signPayload } from '../feed/updateSignature.ts'
import { Refusal, runStep, type Step } from '../lib/pipelineStep.ts'
import { copyVariant, flagValue, MANIFEST, readVariant, VARIANT } from './variant.ts'

interface FeedInputs {
  dist: string
  out: string
  privateKey: string
  publicKey: string
}

/** Writes nothing unless all is well. */
async function assembleFeed({ dist, out, privateKey, publicKey }: FeedInputs) {
  const { platform, arch } = VARIANT
  if (!fs.existsSync(path.join(dist, MANIFEST))) {
    throw new Error(`no ${MANIFEST} in ${dist} — build the Windows target first`)
  }
  // The name comes from the manifest, so an older installer left in the folder is never picked up
  // by mistake.
  const { manifest, installerName } = readVariant(dist)
  const version = extractYamlVersion(manifest)
  if (!installerName) throw new Error(`${MANIFEST} lists no .exe installer`)
  const installer = path.join(dist, installerName)
  if (!fs.existsSync(installer)) {
    throw new Error(`${installerName} is listed in ${MANIFEST} but missing from ${dist}`)
  }

  // The hash is taken from the installer's own bytes, not from the manifest. The same value goes
  // into the signed payload and into the plan.
  const sha512 = await sha512Base64(installer)
  const signatureName = signatureFileName(installerName)
  // The plan is given the public key as well, and throws when the signature was made with a key
  // that does not match it. Of the uploads it lists, only the one named after the installer's
  // signature is wanted here.
  const signature = planWindowsSignatureUploads({
    platform,
    version,
    installerName,
    installerSha512: sha512,
    stableAliasName: stableAlias(platform, arch, version).name,
    signature: signPayload({ version, filename: installerName, sha512 }, privateKey),
    publicKeys: [publicKey],
  }).find(({ key }) => key === signatureName)
  if (!signature) throw new Error(`the signature plan produced no ${signatureName}`)

  // The first write happens here, after every check, so a wrong key leaves no feed folder behind.
  // The subfolder is the one that the feed's address must name, as in /releases/win-x64.
  const feedDir = path.join(out, archPrefix(platform, arch))
  copyVariant(dist, feedDir, installerName)
  fs.writeFileSync(path.join(feedDir, signatureName), signature.body)
  return { version, installerName, feedDir }
}

async function main({ args, say }: Step): Promise<void> {
  const flags = ['--dist', '--out', '--private-key-file', '--public-key']
  // A flag that is absent or has nothing after it gives undefined, and a blank value is trimmed to
  // nothing, so all of these end at the usage message.
  const [dist, out, keyFile, publicKey] = flags.map((flag) => flagValue(args, flag)?.trim())
  if (!dist || !out || !keyFile || !publicKey) {
    throw new Refusal(
      'usage: node scripts/localFeed/assemble-feed.ts --dist <dir> --out <dir> --private-key-file <file> --public-key <base64>',
    )
  }

  // Trimmed, so that a line break at the end of the file does not become part of the key.
  const privateKey = fs.readFileSync(keyFile, 'utf8').trim()
  const feed = await assembleFeed({ dist, out, privateKey, publicKey })
  say(`${feed.installerName} (${feed.version}) signed; feed written to ${feed.feedDir}`)
}

await runStep('assemble-feed', main, { beforeErrors: '' })
