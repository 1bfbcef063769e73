// The context is plain text in blocks: a header line in brackets, a body and a terminator. Its
// labels are English in every language, since only the model reads them.

import { FRAGMENT_BLOCK_JOIN, FRAGMENT_BLOCK_TERMINATOR } from '@kelo/shared-types'
import { cutText } from '@kelo/validation'

const HEADER_VALUE_MAX_CHARS = 120
const BREAKS_A_HEADER = /[\p{Cc}\p{Cf}\s[\]·]+/gu

export const TRUNCATION_MARKER = ' [...truncated]'

/** After this a title or a name can neither start a line, close its header nor add a field to it. */
export function sanitizeHeaderValue(value: string | null | undefined): string {
  const line = (value ?? '').replace(BREAKS_A_HEADER, ' ').trim()
  return cutText(line, HEADER_VALUE_MAX_CHARS).trim()
}

export function formatBlock(label: string, fields: string[], body: string): string {
  const header = fields.map(sanitizeHeaderValue).join(' · ')
  return `[${label}: ${header}]\n${body}${FRAGMENT_BLOCK_TERMINATOR}`
}

export function spokenBy(speaker: string, text: string): string {
  return `${sanitizeHeaderValue(speaker)}: ${text}`
}

/** The first `keep` characters, marked as cut. */
export function truncate(text: string, keep: number): string {
  return cutText(text, keep) + TRUNCATION_MARKER
}

/** Collects blocks for as long as they and their joins stay within the budget. */
export function createBlockList(budget: number) {
  const blocks: string[] = []
  let length = 0

  return {
    /** False when the block does not fit, and so was left out. */
    add(block: string): boolean {
      const cost = block.length + (blocks.length > 0 ? FRAGMENT_BLOCK_JOIN.length : 0)
      if (length + cost > budget) return false
      blocks.push(block)
      length += cost
      return true
    },
    text: () => blocks.join(FRAGMENT_BLOCK_JOIN),
  }
}

export function combineContext(attached: string, retrieved: string): string {
  return [attached, retrieved].filter(Boolean).join(FRAGMENT_BLOCK_JOIN)
}
