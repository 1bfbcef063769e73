import { redo, undo } from '@tiptap/pm/history'
import { keydownHandler } from '@tiptap/pm/keymap'
import type { Node } from '@tiptap/pm/model'
import type { EditorView, NodeView } from '@tiptap/pm/view'
import { element } from '../element.ts'
import { turnOf } from './runs.ts'

export interface SpeakerClickInfo {
  segmentId: string
  speakerId: string
  /** Where the name is, in viewport coordinates. */
  anchor: DOMRect
  /** False for the first turn, which has none before it. */
  canGlue: boolean
  trigger: HTMLElement
}

export interface LabelOptions {
  speakerName(speakerId: string): string
  speakerColor?: ((speakerId: string) => string | undefined) | undefined
  onSeek?: ((tc: string) => void) | undefined
  /** When given, the speakers' names are menu triggers. */
  onSpeakerClick?: ((info: SpeakerClickInfo) => void) | undefined
  /** The segment whose menu is open. */
  openSpeakerMenuFor?: string | null | undefined
  speakerMenuLabel?: string | undefined
}

/** What the labels of one editor share: the owner's latest options, and how to redraw each. */
export interface Labels {
  options(): LabelOptions
  redraws: Set<() => void>
}

// A transcript has thousands of labels, so a redraw touches only what differs.
function setAttribute(target: HTMLElement, name: string, value: string | null | undefined) {
  if (value === null || value === undefined) target.removeAttribute(name)
  else if (target.getAttribute(name) !== value) target.setAttribute(name, value)
}

function setText(target: HTMLElement, text: string) {
  if (target.textContent !== text) target.textContent = text
}

function speakerName(paragraph: Node, options: LabelOptions): string {
  const { speakerId } = turnOf(paragraph)
  return speakerId ? options.speakerName(speakerId) : ''
}

/** Who speaks, and when. */
const turnName = (paragraph: Node, options: LabelOptions) =>
  [speakerName(paragraph, options), turnOf(paragraph).tc].filter(Boolean).join(', ')

function drawName(who: HTMLElement, paragraph: Node, options: LabelOptions) {
  const { segmentId, speakerId } = turnOf(paragraph)
  setText(who, speakerName(paragraph, options))
  who.style.setProperty('--speaker-color', (speakerId && options.speakerColor?.(speakerId)) || null)

  const menuAttributes = {
    role: 'button',
    tabindex: '0',
    'aria-label': turnName(paragraph, options),
    'aria-haspopup': 'menu',
    'aria-expanded': String(segmentId !== null && segmentId === options.openSpeakerMenuFor),
    'aria-description': options.speakerMenuLabel,
    'data-tip': options.speakerMenuLabel,
  }
  for (const [name, value] of Object.entries(menuAttributes)) {
    setAttribute(who, name, options.onSpeakerClick ? value : null)
  }
}

/** A name has the focus right after its turn was given to another speaker, which can be undone. */
const undoFromName = keydownHandler({ 'Mod-z': undo, 'Shift-Mod-z': redo, 'Mod-y': redo })

/** A paragraph under its timecode and its speaker's name. */
export function labelNodeView(initial: Node, view: EditorView, labels: Labels): NodeView {
  let paragraph = initial
  const line = element('div', 'line')
  const time = element('span', 'tc')
  const who = element('span', 'who')
  const text = element('p')
  const body = element('div')
  body.append(who, text)
  line.append(time, body)

  function draw() {
    const { segmentId, tc } = turnOf(paragraph)
    setAttribute(line, 'data-segment-id', segmentId)
    // A caret that moves through the text never comes by the time and the name, see the stylesheet.
    line.style.setProperty('--turn', JSON.stringify(`${turnName(paragraph, labels.options())}: `))
    setText(time, tc ?? '')
    drawName(who, paragraph, labels.options())
  }

  function openMenu() {
    const { segmentId, speakerId } = turnOf(paragraph)
    if (segmentId === null) return
    labels.options().onSpeakerClick?.({
      segmentId,
      speakerId: speakerId ?? '',
      anchor: who.getBoundingClientRect(),
      canGlue: turnOf(view.state.doc.child(0)).segmentId !== segmentId,
      trigger: who,
    })
  }

  for (const label of [time, who]) {
    label.setAttribute('contenteditable', 'false')
    // The caret and the focus stay where they are.
    label.addEventListener('mousedown', (event) => event.preventDefault())
  }
  time.addEventListener('click', () => {
    const { tc } = turnOf(paragraph)
    if (tc) labels.options().onSeek?.(tc)
  })
  who.addEventListener('click', openMenu)
  // The browser puts what is typed now where the caret is, be it in another turn and out of sight.
  who.addEventListener('focus', () => {
    const selection = getSelection()
    if (!line.contains(selection?.anchorNode ?? null)) selection?.removeAllRanges()
  })
  who.addEventListener('keydown', (event) => {
    if (view.editable && undoFromName(view, event)) event.preventDefault()
    if (event.key !== 'Enter' && event.key !== ' ') return
    event.preventDefault()
    event.stopPropagation()
    openMenu()
  })

  draw()
  labels.redraws.add(draw)

  return {
    dom: line,
    contentDOM: text,
    update(next) {
      paragraph = next
      draw()
      return true
    },
    stopEvent: ({ target }) => target === who,
    ignoreMutation: ({ type, target }) => type !== 'selection' && !text.contains(target),
    destroy: () => void labels.redraws.delete(draw),
  }
}

/**
 * A paragraph as itself. In running text it ends in a space that is a real element: across one drawn
 * by the stylesheet, the browser would type the first letter of a segment into the previous one.
 */
export function plainNodeView(initial: Node, running: boolean): NodeView {
  const paragraph = element('p')
  const text = running ? element('span') : paragraph
  if (running) {
    const gap = element('span', 'tr-gap')
    gap.setAttribute('contenteditable', 'false')
    gap.textContent = ' '
    paragraph.append(text, gap)
  }

  function update(node: Node) {
    setAttribute(paragraph, 'data-segment-id', turnOf(node).segmentId)
    return true
  }
  update(initial)

  return {
    dom: paragraph,
    contentDOM: text,
    update,
    // The owner highlights a cited paragraph by giving it a class.
    ignoreMutation: ({ type, target }) => type === 'attributes' && target === paragraph,
  }
}
