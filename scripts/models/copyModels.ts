import fs from 'node:fs'
import https from 'node:https'
import path from 'node:path'
import { assertDigest, downloadWithRetry } from '../../src/main/models/download/downloadFile.ts'
import { MODEL_LAYOUT, MODEL_NAMES, type ModelName } from '../../src/main/models/layout.ts'
import {
  buildManifests,
  type ModelFile,
  modelUrl,
  totalBytes,
} from '../../src/main/models/manifest.ts'
import { type ModelPins, PINS_FILE_NAME, REVISION_PATTERN } from '../../src/main/models/pins.ts'
import {
  digestsVerified,
  fileVerified,
  manifestComplete,
  verifyAndRepairRoot,
} from '../../src/main/models/verify.ts'
import { errorMessage } from '../../src/shared/errors.ts'
import { measureFile, pinsInForce, writePinsFile } from './folder.ts'

/** How long a publisher may take to give a first answer. Being offline shows sooner. */
const PATIENCE_MS = 30_000

interface Publishers {
  base: string
  /** Who files each model's repository. */
  owners: Record<ModelName, string>
}

interface Copy {
  publishers: Publishers
  root: string
  /** Hashes also what an earlier run found sound. */
  recheck: boolean
  onProgress(done: number, total: number): void
}

/**
 * Fills `root` with the models, and its pins file with the revisions and digests seen. Gives the
 * reasons for which some could not be had; the others are in place all the same.
 */
export async function copyModels({
  publishers,
  root,
  recheck,
  onProgress,
}: Copy): Promise<unknown[]> {
  const pins = pinsInForce(root)
  const manifestOf = (model: ModelName) => buildManifests('', pins)[model]
  const repoOf = (model: ModelName) => `${publishers.owners[model]}/${MODEL_LAYOUT[model].repo}`
  const unfinished = MODEL_NAMES.filter(
    (model) =>
      recheck ||
      !manifestComplete(root, manifestOf(model)) ||
      !digestsVerified(root, manifestOf(model)),
  )
  const missing = new Map<string, ModelFile>()
  for (const file of unfinished.flatMap((model) => manifestOf(model).files)) {
    if (!(await fileVerified(root, file))) missing.set(file.rel, file)
  }
  const total = totalBytes([...missing.values()])
  let done = 0

  async function confirm(model: ModelName): Promise<void> {
    if (manifestOf(model).files.every(({ rel }) => !missing.has(rel))) return
    pins[model].revision = await confirmRevision(publishers, repoOf(model), pins[model])
  }

  async function copy(model: ModelName): Promise<void> {
    for (const file of manifestOf(model).files) {
      if (!missing.has(file.rel) && file.sha256 !== null) continue
      if (missing.has(file.rel)) {
        const url = modelUrl(publishers.base, repoOf(model), file.name, `${pins[model].revision}`)
        const onBytes = (received: number) => onProgress(done + received, total)
        await copyFile({ base: publishers.base, url, root, file, onBytes })
        done += file.bytes
      }
      if (file.sha256 === null) {
        pins[model].files[file.name] = await measureFile(path.join(root, file.rel))
      }
      // After every file, so that a run that is cut off resumes at the same revision.
      await writePinsFile(path.join(root, PINS_FILE_NAME), pins)
    }

    // The marker spares the next run, and the application, the hashing.
    const removed = await verifyAndRepairRoot(root, manifestOf(model))
    if (removed.length > 0) throw new Error(`${removed.join(', ')} changed on the disk`)
  }

  if (missing.size > 0) onProgress(0, total)
  // All are asked at once, so that a silent network tries the patience only once.
  const answers = await Promise.allSettled(unfinished.map(confirm))
  const failures: unknown[] = []
  for (const [index, answer] of answers.entries()) {
    const model = unfinished[index]
    if (answer.status === 'rejected') failures.push(answer.reason)
    else if (model) {
      await copy(model).catch((error) =>
        failures.push(new Error(`${repoOf(model)}: ${errorMessage(error)}`)),
      )
    }
  }
  return failures
}

/**
 * The pinned revision, or else the publisher's latest. It is asked for either way: being offline
 * shows here at once, where a download would first spend its retries.
 */
async function confirmRevision(
  { base }: Publishers,
  repo: string,
  pin: ModelPins[ModelName],
): Promise<string> {
  const [firstFile = ''] = Object.keys(pin.files)
  const url = modelUrl(base, repo, firstFile, pin.revision ?? 'main')
  const signal = AbortSignal.timeout(PATIENCE_MS)
  const response = await fetch(url, { method: 'HEAD', redirect: 'manual', signal }).catch(
    (error) => {
      throw new Error(`${base} cannot be reached (${errorMessage(error.cause ?? error)})`)
    },
  )
  if (response.status >= 400) throw new Error(`HTTP ${response.status} for ${url}`)

  const revision = pin.revision ?? response.headers.get('x-repo-commit') ?? ''
  if (!REVISION_PATTERN.test(revision)) throw new Error(`${url} names no revision`)
  return revision
}

interface FileCopy {
  base: string
  url: string
  root: string
  file: ModelFile
  onBytes(received: number): void
}

function copyFile({ base, url, root, file, onBytes }: FileCopy): Promise<void> {
  const dest = path.join(root, file.rel)
  fs.mkdirSync(path.dirname(dest), { recursive: true })
  return downloadWithRetry({
    source: { base, crossOriginRedirects: true, agent: https.globalAgent },
    url,
    dest,
    onBytes,
    check({ bytes, sha256 }) {
      if (bytes !== file.bytes) throw new Error(`${url} has ${bytes} bytes, not ${file.bytes}`)
      if (file.sha256 !== null) assertDigest(url, file.sha256, sha256)
    },
  })
}
