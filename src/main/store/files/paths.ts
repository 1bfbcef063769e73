import { createHash } from 'node:crypto'
import path from 'node:path'
import { cutText } from '@kelo/validation'

// Older projects' folders are found only by computing their names, so these rules must not change.

/** Keeps a meeting's full path inside the 260 characters that Windows allows. */
const MAX_SLUG_LEN = 48
const HASH_LEN = 8
const WINDOWS_RESERVED = /^(con|prn|aux|nul|com[1-9]|lpt[1-9])$/

type Slugger = (text: string) => string

export function slugify(text: string): string {
  return guardReserved(truncate(normalize(text)))
}

/** The name that versions before the length cap gave a folder. Only for finding such folders. */
export function slugifyUntruncated(text: string): string {
  return guardReserved(normalize(text))
}

export function projectFolder(baseDir: string, project: string): string {
  return path.join(baseDir, projectSlug(project))
}

export function untruncatedProjectFolder(baseDir: string, project: string): string {
  return path.join(baseDir, projectSlug(project, slugifyUntruncated))
}

/** Names the folder of a new project. `taken` holds the names that the other folders go by. */
export function freeProjectFolder(project: string, taken: readonly string[]): string {
  const usual = projectSlug(project)
  const others = new Set(taken.map((name) => projectSlug(name)))
  let folder = usual
  for (let count = 2; others.has(folder); count += 1) folder = slugify(`${usual}-${count}`)
  return folder
}

/** A meeting's folder, relative to the meetings folder. */
export function meetingRelFolder(project: string, date: string, title: string, id: string): string {
  return `${datedFolder(project, date, title, slugify)}_${slugify(id) || 'id'}`
}

/** Where a meeting lies that was recorded before the index kept each meeting's folder. */
export function meetingFolder(
  baseDir: string,
  project: string,
  date: string,
  title: string,
): string {
  return path.join(baseDir, datedFolder(project, date, title, slugify))
}

export function untruncatedMeetingFolder(
  baseDir: string,
  project: string,
  date: string,
  title: string,
): string {
  return path.join(baseDir, datedFolder(project, date, title, slugifyUntruncated))
}

export function isMonthFolderName(name: string): boolean {
  return /^\d{4}-\d{2}$/.test(name)
}

function projectSlug(project: string, slug: Slugger = slugify): string {
  return slug(project) || 'bez-proekta'
}

function datedFolder(project: string, date: string, title: string, slug: Slugger): string {
  const name = `${date}_${slug(title) || 'vstrecha'}`
  return path.join(projectSlug(project, slug), date.slice(0, 7), name)
}

function normalize(text: string): string {
  return text
    .toLowerCase()
    .replace(/\s+/g, '-')
    .replace(/[^\p{L}\p{N}-]/gu, '')
    .replace(/-{2,}/g, '-')
    .replace(/^-|-$/g, '')
}

/** The hash keeps two long names apart that begin alike. */
function truncate(slug: string): string {
  if (slug.length <= MAX_SLUG_LEN) return slug
  const hash = createHash('sha256').update(slug).digest('hex').slice(0, HASH_LEN)
  const head = cutText(slug, MAX_SLUG_LEN - HASH_LEN - 1).replace(/-$/, '')
  return `${head}-${hash}`
}

function guardReserved(slug: string): string {
  return WINDOWS_RESERVED.test(slug) ? `${slug}-res` : slug
}
