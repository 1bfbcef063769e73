import fs from 'node:fs'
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

interface Publishers {
  base: string
  /** Who files each model's repository. */
  owners: Record<ModelName, string>
  patienceMs: number
}

interface Copy {
  publishers: Publishers
  root: string
  onProgress(done: number, total: number): void
}

/** Fills `root` with the models, and its pins file with the revisions and digests seen. */
export async function copyModels({ publishers, root, onProgress }: Copy): Promise<void> {
  const pins = pinsInForce(root)
  const manifestOf = (model: ModelName) => buildManifests('', pins)[model]
  const unfinished = MODEL_NAMES.filter(
    (model) =>
      !manifestComplete(root, manifestOf(model)) || !digestsVerified(root, manifestOf(model)),
  )
  const total = totalBytes(unfinished.flatMap((model) => manifestOf(model).files))

  let done = 0
  for (const model of unfinished) {
    const repo = `${publishers.owners[model]}/${MODEL_LAYOUT[model].repo}`
    const revision = await confirmRevision(publishers, repo, pins[model])
    pins[model].revision = revision

    for (const file of manifestOf(model).files) {
      const url = modelUrl(publishers.base, repo, file.name, revision)
      const onBytes = (received: number) => onProgress(done + received, total)
      if (!(await fileVerified(root, file))) {
        await copyFile({ base: publishers.base, url, root, file, onBytes })
      }
      if (file.sha256 === null) {
        pins[model].files[file.name] = await measureFile(path.join(root, file.rel))
      }
      done += file.bytes
      // After every file, so that a run that is cut off resumes at the same revision.
      await writePinsFile(path.join(root, PINS_FILE_NAME), pins)
    }

    // The marker spares the next run, and the application, the hashing.
    const removed = await verifyAndRepairRoot(root, manifestOf(model))
    if (removed.length > 0) throw new Error(`${removed.join(', ')} changed on the disk`)
  }
}

/**
 * The pinned revision, or else the publisher's latest. It is asked for either way: being offline
 * shows here at once, where a download would first spend its retries.
 */
async function confirmRevision(
  { base, patienceMs }: Publishers,
  repo: string,
  pin: ModelPins[ModelName],
): Promise<string> {
  const [firstFile = ''] = Object.keys(pin.files)
  const url = modelUrl(base, repo, firstFile, pin.revision ?? 'main')
  const signal = AbortSignal.timeout(patienceMs)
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
    source: { base, crossOriginRedirects: true },
    url,
    dest,
    onBytes,
    check({ bytes, sha256 }) {
      if (bytes !== file.bytes) throw new Error(`${url} has ${bytes} bytes, not ${file.bytes}`)
      if (file.sha256 !== null) assertDigest(url, file.sha256, sha256)
    },
  })
}
