/*
 * Saves a stopped recording through the page's own downloads, one WebM file for each track that
 * exists plus a Markdown file of the notes. The capture's stop falls back on it when the hand-over
 * fails with HOST_GONE, and then still throws, so the caller learns where the recording went.
 */
import { noteExportLine } from '../../../shared/meetings/noteLine.ts'
import { unsavedDocument } from '../../../shared/meetings/unsavedDocument.ts'
import { i18n } from '../i18n/i18n.ts'
import { noteTypeWord } from '../lib/meetings/noteTypeWord.ts'
import type { RecordedTracks } from './handOver.ts'

function download(content: BlobPart, type: string, name: string): void {
  const href = URL.createObjectURL(new Blob([content], { type }))
  Object.assign(document.createElement('a'), { href, download: name }).click()
}

/** Hands over a recording that no main process can take. Kelo can import each of the files. */
export function downloadRecording({ system, mic, details }: RecordedTracks): void {
  const { title = i18n.t('recording:titlePlaceholder'), notes = [], startedAtMs } = details ?? {}
  const tracks = { system, mic }
  for (const source of ['system', 'mic'] as const) {
    const track = tracks[source]
    if (track) download(track, 'audio/webm', `${title} - ${source}.webm`)
  }
  // Without notes there is no Markdown file, even if the details carry a title.
  if (notes.length === 0) return
  const startMs = startedAtMs ?? Date.now()
  const document = unsavedDocument({ title, notes, startMs }, (note) =>
    noteExportLine(note, noteTypeWord),
  )
  download(document, 'text/markdown', `${title}.md`)
}
