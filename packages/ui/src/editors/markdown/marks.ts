import { type Extensions, Mark, markInputRule } from '@tiptap/core'
import { Bold } from '@tiptap/extension-bold'
import { Code } from '@tiptap/extension-code'
import { HardBreak } from '@tiptap/extension-hard-break'
import { Italic } from '@tiptap/extension-italic'
import { Link } from '@tiptap/extension-link'
import { Strike } from '@tiptap/extension-strike'
import { Text } from '@tiptap/extension-text'

/** An emphasis that remembers the characters it was written with, and is written with them again. */
function emphasis(base: Mark, markers: string[]): Mark {
  return base.extend({
    addAttributes: () => ({
      marker: { default: markers[0], rendered: false, parseHTML: () => null },
    }),

    // As in Markdown, the text must touch its markers: typing "2 * 3 * 4" formats nothing.
    addInputRules() {
      return markers.map((marker) => {
        const sign = marker.charAt(0)
        const edge = `[${sign}]{${marker.length}}`
        const find = new RegExp(
          `(?<=^|\\s)(${edge}([^\\s${sign}](?:[^${sign}]*[^\\s${sign}])?)${edge})$`,
        )
        return markInputRule({ find, type: this.type, getAttributes: { marker } })
      })
    },
  })
}

const InertLink = Link.extend({
  inclusive: false,

  addAttributes: () => ({
    href: { default: null, parseHTML: (link) => link.getAttribute('href') },
    title: { default: null, parseHTML: (link) => link.getAttribute('title'), rendered: false },
    // A bare address is only coloured: what is saved is its text, however that is edited later.
    bare: {
      default: true,
      parseHTML: (link) =>
        link.hasAttribute('data-bare') || link.getAttribute('href') === link.textContent,
      renderHTML: ({ bare }) => (bare ? { 'data-bare': '' } : {}),
    },
  }),

  // "[text](https://…)" is typed for a link, whose address would be lost if that counted as bare. In
  // "[Иван](менеджер)", a link would hide a word.
  addInputRules() {
    return (this.parent?.() ?? []).map(({ find }) =>
      markInputRule({
        find,
        type: this.type,
        getAttributes: ({ data }) =>
          /^(?:https?|mailto):/i.test(data?.href) && { ...data, bare: false },
      }),
    )
  },
}).configure({
  markdownLinks: true,
  openOnClick: false,
  linkOnPaste: false,
  HTMLAttributes: { target: null, tabindex: '-1' },
})

/** Punctuation that had a backslash before it, which it keeps: `\|` may be holding a table together. */
const Escaped = Mark.create({
  name: 'escaped',
  inclusive: false,
  parseHTML: () => [{ tag: 'span[data-escaped]' }],
  renderHTML: () => ['span', { 'data-escaped': '' }, 0],
})

/** Everything inside a paragraph. There is no underline, since Markdown could not store it. */
export const inlineExtensions: Extensions = [
  Text,
  HardBreak,
  emphasis(Bold, ['**', '__']),
  emphasis(Italic, ['*', '_']),
  emphasis(Strike, ['~~']),
  Code.extend({ excludes: 'code' }),
  InertLink,
  Escaped,
]
