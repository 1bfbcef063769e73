/*
 * Builds the DOM of a note and hands its owner the elements in which to draw time and type.
 * `nodeView` files the parts under their root element, and `draw` finds them again by walking the
 * editor's children alongside the document's blocks. The pairing goes by index, so it relies on
 * one top-level element per block.
 */
import type { Node } from '@tiptap/pm/model'
import type { EditorView, NodeView } from '@tiptap/pm/view'
import { element } from '../element.ts'
import { attrsOf, isEmpty } from './model.ts'

/** A note on screen, with the two places in which the owner draws its time and its type. */
export interface NoteSlots {
  key: number
  block: Node
  time: HTMLElement
  chip: HTMLElement
}

function widget(className: string): HTMLElement {
  const span = element('span', className)
  span.setAttribute('contenteditable', 'false')
  span.dataset.notesWidget = ''
  return span
}

export function createNoteViews() {
  const parts = new WeakMap<Element, Omit<NoteSlots, 'block'> & { text: HTMLElement }>()
  let made = 0

  return {
    nodeView(): NodeView {
      const dom = element('div', 'notes-block')
      const time = widget('notes-block-time')
      const chip = widget('notes-block-chip')
      const text = element('div', 'notes-block-text')
      dom.append(time, chip, text)
      // The key belongs to the DOM element and not to the note's id, so it holds for as long as
      // the element is reused.
      made += 1
      parts.set(dom, { key: made, time, chip, text })

      return {
        dom,
        contentDOM: text,
        update: () => true,
        stopEvent: ({ target }) =>
          target instanceof Element && target.closest('[data-notes-widget]') !== null,
        // `draw` and the owner change attributes and slots themselves, and the editor must not
        // read that as input. Selection changes and edits within the text still reach it.
        ignoreMutation: ({ type, target }) =>
          type === 'attributes' || (type !== 'selection' && !text.contains(target)),
      }
    },

    /** Marks every note with its id and the last one with the placeholder, and lists their slots. */
    draw(view: EditorView, placeholder = ''): NoteSlots[] {
      const { doc } = view.state
      view.dom.ariaPlaceholder = doc.children.every(isEmpty) ? placeholder : null

      return [...view.dom.children].flatMap((dom, index) => {
        const part = parts.get(dom)
        const block = doc.maybeChild(index)
        if (!part || !block) return []

        const isLast = index === doc.childCount - 1
        dom.setAttribute('data-note-id', attrsOf(block).id ?? '')
        part.text.classList.toggle('is-placeholder', isLast && isEmpty(block))
        if (isLast) part.text.dataset.placeholder = placeholder
        else delete part.text.dataset.placeholder
        return { key: part.key, block, time: part.time, chip: part.chip }
      })
    },
  }
}
