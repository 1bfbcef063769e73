import { Fragment, type Schema, Slice } from '@tiptap/pm/model'
import type { Command } from '@tiptap/pm/state'
import type { SaveResult } from '../autosave.ts'
import { describeTextbox, loadDocument } from '../document.ts'
import { keepPaths } from '../markdown/readInline.ts'
import { createRichEditor, keepSaved } from '../richEditor.ts'
import { glueWithPrevious, reassign } from './commands.ts'
import { plainExtensions, speakerExtensions } from './extensions.ts'
import { type Fence, PLAIN_TEXT, readParagraphs } from './markdown.ts'
import { dropEmptyRuns, groupRuns, speakersIn } from './runs.ts'
import {
  createSegmentCodec,
  type Segments,
  segmentsEqual,
  type TranscriptSegment,
} from './segments.ts'
import type { LabelOptions, Labels } from './views.ts'

export interface TranscriptOptions extends LabelOptions {
  /** The stored transcript. A new list is shown as soon as no edit would be lost by that. */
  segments: Segments
  /**
   * Differs from the id of any other text, also of one that replaces this one with other speakers.
   * Turns that are copied keep their speakers and times only within one text.
   */
  textId: string
  /** An edit that an earlier editor could not save. Read once, shown, and sent at the next commit. */
  draft?: Segments | undefined
  variant: 'speaker' | 'plain' | 'note'
  /** The text is no Markdown, and is shown as it is written ("note" only). */
  isPlainText?: boolean | undefined
  /** The speaker of segments that have none. While it is empty, nothing is saved. */
  defaultSpeakerId: string
  /** `isFurther` says that the text was saved before and has not been left since. */
  onCommit(segments: TranscriptSegment[], isFurther: boolean): SaveResult
  /** Asked as the editor goes away. False drops an unsaved edit whose text has been replaced. */
  shouldCommitOnUnmount?: (() => boolean) | undefined
  readOnly?: boolean | undefined
  ariaLabel?: string | undefined
  /** The meeting's end, from which the timecode of a split last turn is estimated. */
  endSec?: number | undefined
  /** Told the sorted speakers who own any text, whenever that set changes ("speaker" only). */
  onSpeakersInDocChange?: ((speakerIds: string[]) => void) | undefined
}

export interface TranscriptEditorHandle {
  reassign(segmentId: string, speakerId: string): void
  glueWithPrevious(segmentId: string): void
  /** Commits now, and resolves to whether the transcript is saved. Never rejects. */
  flush(): Promise<boolean>
  /** Focuses a turn's name, or the editor when the turn is gone. */
  focusSpeaker(segmentId: string): void
}

export interface MountedTranscript {
  handle: TranscriptEditorHandle
  /** Follows options that have changed. */
  update(): void
  unmount(): void
}

function readPastedText(schema: Schema, text: string, fence: Fence): Slice {
  const paragraphs = readParagraphs(schema, fence ? text : keepPaths(text), fence)
  const nodes = paragraphs.map((content) => schema.node('paragraph', null, content))
  return Slice.maxOpen(Fragment.fromArray(nodes))
}

/** Makes each row of a table one line, also where its cells hold paragraphs, as a letter's do. */
function joinCells(html: string): string {
  return html.replace(/\s+(?=<tr\b)/gi, '').replace(/<t[dh]\b.*?<\/t[dh]>/gis, (cell) =>
    cell
      .replace(/<\/?(p|div)\b[^>]*>/gi, ' ')
      .replace(/> +/, '>')
      .replace(/ *(?=<\/t[dh]>)/i, ' '),
  )
}

function markerOf({ parentElement: list, dataset }: HTMLElement, index: number): string {
  if (list instanceof HTMLOListElement) return `${list.start + index}. `
  const box = { true: '[x] ', false: '[ ] ' }[dataset.checked ?? '']
  return `- ${box ?? ''}`
}

/** Writes out what marks a list's items, which the paragraphs that they become would not draw. */
function writeMarkers(html: string): string {
  if (!/<li\b/i.test(html)) return html
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  for (const list of body.querySelectorAll('ul, ol')) {
    for (const [index, item] of list.querySelectorAll<HTMLElement>(':scope > li').entries()) {
      const text = item.querySelector(':scope > p, :scope > div > p') ?? item
      text.prepend(markerOf(item, index))
    }
  }
  return body.innerHTML
}

export function mountTranscript(
  host: HTMLElement,
  options: () => TranscriptOptions,
): MountedTranscript {
  const { variant, isPlainText } = options()
  const fence = isPlainText ? PLAIN_TEXT : undefined
  const bySpeakers = variant === 'speaker'
  const labels: Labels = { options, redraws: new Set() }
  const textId = () => options().textId
  const editor = createRichEditor({
    host,
    extensions: bySpeakers
      ? speakerExtensions(labels, textId, () => options().endSec)
      : plainExtensions(variant, textId, isPlainText),
    editable: !options().readOnly,
    attributes: { spellcheck: 'false' },
    readPastedText: (schema, text) => readPastedText(schema, text, fence),
    clipboardProps: {
      transformPastedHTML: (html) => joinCells(writeMarkers(html)),
    },
  })
  const { view } = editor
  const codec = createSegmentCodec(
    editor.schema,
    () => options().defaultSpeakerId,
    variant === 'note',
    fence,
  )
  const lines = () => view.dom.querySelectorAll<HTMLElement>(':scope > .line')

  let reportedSpeakers: string | undefined
  function reportSpeakers() {
    if (!bySpeakers) return
    const speakerIds = speakersIn(view.state.doc)
    if (speakerIds.join('\n') === reportedSpeakers) return
    reportedSpeakers = speakerIds.join('\n')
    options().onSpeakersInDocChange?.(speakerIds)
  }
  editor.on('update', reportSpeakers)

  const autosave = keepSaved<Segments>(editor, {
    stored: options().segments,
    draft: options().draft,
    show(segments) {
      loadDocument(view, codec.toDoc(segments))
      for (const [index, line] of lines().entries()) line.style.setProperty('--i', String(index))
      reportSpeakers()
    },
    read(baseline) {
      const runs = groupRuns(view.state.doc)
      return codec.toSegments(bySpeakers ? dropEmptyRuns(runs) : runs, baseline)
    },
    equal: segmentsEqual,
    canSave: () => options().defaultSpeakerId !== '',
    save: (segments, isFurther) => options().onCommit([...segments], isFurther),
  })

  function applyAndCommit(command: Command) {
    if (editor.isDestroyed || !editor.isEditable) return
    if (command(view.state, view.dispatch)) void autosave.commit()
  }

  return {
    handle: {
      reassign: (segmentId, speakerId) => applyAndCommit(reassign(segmentId, speakerId)),
      glueWithPrevious: (segmentId) => applyAndCommit(glueWithPrevious(segmentId)),
      flush: autosave.commit,
      focusSpeaker(segmentId) {
        if (editor.isDestroyed) return
        const line = [...lines()].find((one) => one.dataset.segmentId === segmentId)
        const name = line?.querySelector<HTMLElement>('.who[tabindex]')
        if (name) name.focus()
        else view.focus()
      },
    },

    update() {
      const { segments, readOnly = false, ariaLabel } = options()
      if (readOnly === editor.isEditable) {
        // An element that stops being editable loses the focus without saying so.
        view.dom.blur()
        editor.setEditable(!readOnly, false)
      }
      describeTextbox(view.dom, ariaLabel, readOnly)
      autosave.receive(segments)
      for (const redraw of labels.redraws) redraw()
    },

    unmount: () => autosave.close(options().shouldCommitOnUnmount?.() ?? true),
  }
}
