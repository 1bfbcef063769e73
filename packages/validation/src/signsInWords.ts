import type { MarkdownIt } from 'markdown-it'

/**
 * Signs with which an emphasis would begin within one word or sum and end within another. Only letters
 * with a case count: where there are none, words have no spaces around them either.
 */
const SIGNS =
  /(?<=[\p{Lu}\p{Ll}\p{N})])(\*+|~~)(?=[\p{Lu}\p{Ll}\p{N}(][^*~]*(?<=[\p{Lu}\p{Ll}\p{N})])\1[\p{Lu}\p{Ll}\p{N}(])/uy

/** Makes a Markdown parser read "5*3*2" and "f**k" as they are, so that they need no backslashes. */
export function keepSignsInWords({ inline }: MarkdownIt): void {
  inline.ruler.before('strikethrough', 'signs_in_words', (state, silent) => {
    SIGNS.lastIndex = state.pos
    const [signs] = SIGNS.exec(state.src) ?? []
    const last = state.delimiters.at(-1)
    if (!signs) return false
    // An emphasis that has begun with the same signs at a word's start may end here.
    const isSame = last?.marker === signs.charCodeAt(0) && (last.length || 2) === signs.length
    if (isSame && last.open && !last.close) return false
    if (!silent) state.pending += signs
    state.pos += signs.length
    return true
  })
}
