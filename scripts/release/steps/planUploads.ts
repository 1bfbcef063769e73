/*
 * Turns a finished build into the ordered list of uploads for one target. The manifest snapshot is
 * the source: it must be of the version being released, and the files it names must be present and
 * match its digests. Windows adds signature files, made from a given signature or a local key.
 * Nothing is sent from here; each entry carries a `read` that the uploader calls later, so the
 * order of the list is the order of publishing.
 */
import fs from 'node:fs'
import path from 'node:path'
import { sha512Base64 } from '../../../src/main/updater/signature.ts'
import { errorMessage } from '../../../src/shared/errors.ts'
import { contentTypeFor, manifestName, stableAlias } from '../../feed/releaseTarget.ts'
import {
  extractYamlFileNames,
  extractYamlVersion,
  installerAmong,
} from '../../feed/updateManifest.ts'
import { planWindowsSignatureUploads, signPayload } from '../../feed/updateSignature.ts'
import { type Log, Refusal } from '../../lib/pipelineStep.ts'
import { DIST_DIR } from '../../lib/project.ts'
import { snapshotPath } from './build.ts'
import type { Release } from './settings.ts'

export interface Upload {
  /**
   * The key below the target's prefix. It need not be the name of a file in dist, as the stable
   * alias shows.
   */
  name: string
  /** Called at its turn, so that only one installer is in memory at a time. */
  read(): Buffer | string
  contentType: string
  /** The file name that a browser gives the download. */
  savedAs?: string
}

const inDist = (name: string) => path.join(DIST_DIR, name)

function artifactUpload(name: string): Upload {
  return { name, read: () => fs.readFileSync(inDist(name)), contentType: contentTypeFor(name) }
}

function readSnapshot(release: Release): string {
  const { platform, arch, version } = release
  const file = snapshotPath(release)
  if (!fs.existsSync(file)) {
    throw new Refusal(
      `no ${platform} ${arch} manifest at ${file} — build this target first (drop --skip-build)`,
    )
  }
  const snapshot = fs.readFileSync(file, 'utf8')
  const built = extractYamlVersion(snapshot)
  // With `--skip-build` the folder may still hold the build of an earlier version, whose files
  // must not go out under the new number.
  if (built !== version) {
    throw new Refusal(
      `refusing to publish ${version}: ${file} is of version ${built}. Rebuild (drop --skip-build).`,
    )
  }
  return snapshot
}

/**
 * A file that was cut short on its way from the build machine would fail every update, and a
 * version that is live cannot be published again.
 */
async function requireAsBuilt(name: string, snapshot: string): Promise<void> {
  // The digest is taken from the bytes on disk and looked up as plain text in the manifest.
  if (snapshot.includes(await sha512Base64(inDist(name)))) return
  throw new Refusal(
    `refusing to publish: ${inDist(name)} does not have the digest that the manifest gives for it.`,
    'Copy the build again, or rebuild (drop --skip-build).',
  )
}

/** From the manifest and not from the folder, which may hold the files of other builds. */
async function listArtifacts(snapshot: string, release: Release): Promise<string[]> {
  const exists = (name: string) => fs.existsSync(inDist(name))
  const listed = extractYamlFileNames(snapshot, path.basename(snapshotPath(release)))
  // All missing files are named in one message, before time is spent on hashing.
  const missing = listed.filter((name) => !exists(name))
  if (missing.length > 0) {
    throw new Refusal(`manifest lists files that are not in ${DIST_DIR}: ${missing.join(', ')}`)
  }
  // One file after another; the first that differs ends the plan.
  for (const name of listed) await requireAsBuilt(name, snapshot)
  // The manifest does not list blockmaps, so one is added right after its file if it exists. A
  // listed `a.exe` gives `a.exe` and, when present, `a.exe.blockmap`.
  return listed.flatMap((name) => [name, `${name}.blockmap`].filter(exists))
}

async function planSignatures(release: Release, installer: string | undefined, { say }: Log) {
  const { platform, arch, version, signingKey, publicKeys } = release
  if (!installer) throw new Refusal('no .exe installer among the built artifacts — cannot sign')

  // Computed from the file in dist even when a signature is handed in, so the signature is judged
  // against the bytes that will be uploaded.
  const sha512 = await sha512Base64(inDist(installer))
  // A signature from outside wins, and the private key is then not used. Settings trims both
  // values, so a blank one is an empty string and falls through to the next choice.
  const signature =
    release.signature ||
    (signingKey && signPayload({ version, filename: installer, sha512 }, signingKey))
  if (!signature) {
    throw new Refusal(
      'no update signature available: set KELO_UPDATE_SIGNATURE (from the signing step)',
      'or KELO_UPDATE_SIGNING_KEY (for a local or manual release only).',
    )
  }

  // Whatever is thrown while the signature files are planned becomes a Refusal with the same
  // message, so the release stops before any upload.
  try {
    const files = planWindowsSignatureUploads({
      platform,
      version,
      installerName: installer,
      installerSha512: sha512,
      stableAliasName: stableAlias(platform, arch, version).name,
      signature,
      publicKeys,
    })
    say(`update signature verified for ${installer} (${version})`)
    return files.map(({ key, body }) => ({
      name: key,
      read: () => body,
      contentType: 'text/plain',
    }))
  } catch (error) {
    throw new Refusal(errorMessage(error))
  }
}

/** The manifest comes last, so that it never names a file that is not yet there. */
export async function planUploads(release: Release, log: Log): Promise<Upload[]> {
  const { platform, arch, version } = release
  const snapshot = readSnapshot(release)
  const artifacts = await listArtifacts(snapshot, release)
  log.say(`artifacts for ${release.prefix}: ${artifacts.join(', ')}`)

  // Undefined if no artifact is an installer for this platform. Windows then refuses in
  // `planSignatures`; elsewhere the stable alias is simply left out.
  const installer = installerAmong(artifacts, platform)
  const manifest = manifestName(platform)
  // The alias entry starts as a copy of the installer's and has its name replaced by the spread,
  // while `read` still opens the versioned file. The same bytes therefore go up under two keys.
  // The manifest's body is the snapshot checked above, not a second reading of the file.
  return [
    ...artifacts.map(artifactUpload),
    ...(platform === 'win' ? await planSignatures(release, installer, log) : []),
    ...(installer
      ? [{ ...artifactUpload(installer), ...stableAlias(platform, arch, version) }]
      : []),
    { name: manifest, read: () => snapshot, contentType: contentTypeFor(manifest) },
  ]
}
