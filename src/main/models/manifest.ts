import { createHash } from 'node:crypto'
import path from 'node:path'
import { MODEL_LAYOUT, type ModelName, perModel } from './layout.ts'
import type { ModelPins } from './pins.ts'

export interface ModelFile {
  /** The path inside the model's repository. */
  name: string
  /** Null while the model's revision is not pinned. */
  url: string | null
  /** The path under a models root, with the platform's separator. */
  rel: string
  bytes: number
  /** Null while the digest is not pinned. Such a file is judged by its size and never fetched. */
  sha256: string | null
}

export interface Manifest {
  files: ModelFile[]
  marker: string
}

export type Manifests = Record<ModelName, Manifest>

export function modelUrl(base: string, repo: string, file: string, revision: string): string {
  return `${base}/${repo}/resolve/${revision}/${file}`
}

export function buildManifests(base: string, pins: ModelPins): Manifests {
  return perModel((model) => {
    const { repo, dir, marker } = MODEL_LAYOUT[model]
    const { revision, files } = pins[model]
    return {
      marker,
      // Parsed pins list exactly the layout's files, in its order.
      files: Object.entries(files).map(([name, pin]) => ({
        name,
        url: revision === null ? null : modelUrl(base, repo, name, revision),
        rel: path.join(dir, name),
        ...pin,
      })),
    }
  })
}

/** Changes whenever a file is added, removed, reordered, renamed or pinned anew. */
export function manifestFingerprint(files: readonly ModelFile[]): string {
  const lines = files.map(({ rel, sha256 }) => `${rel}:${sha256}`)
  return createHash('sha256').update(lines.join('\n')).digest('hex')
}

export function totalBytes(files: readonly Pick<ModelFile, 'bytes'>[]): number {
  return files.reduce((sum, file) => sum + file.bytes, 0)
}
