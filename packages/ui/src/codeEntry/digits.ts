export const CODE_LENGTH = 6

/** One text per box: a digit, or empty. */
export type Digits = readonly string[]

export interface DigitEdit {
  digits: Digits
  /** The box that takes the focus; it may lie past the last one. */
  focus: number
}

export function emptyCode(): Digits {
  return Array.from({ length: CODE_LENGTH }, () => '')
}

const digitsOf = (text: string) => text.replace(/\D/g, '')

function cleared(digits: Digits, box: number): DigitEdit {
  return { digits: digits.with(box, ''), focus: box }
}

/** Spreads a text's digits from `box` on. A whole code starts at the first box wherever it lands. */
export function fillFrom(digits: Digits, box: number, text: string): DigitEdit | null {
  const incoming = digitsOf(text)
  if (!incoming) return null
  const start = incoming.length >= CODE_LENGTH ? 0 : box
  return {
    digits: digits.map((digit, index) => incoming[index - start] ?? digit),
    focus: start + incoming.length,
  }
}

/** What it means that `box` now holds `value`. */
export function typeInto(digits: Digits, box: number, value: string): DigitEdit | null {
  if (value === '') return cleared(digits, box)
  const typed = digitsOf(value)
  const old = digits[box]
  // With the caret beside the old digit, the box holds that digit as well as what was typed.
  if (old && typed === old && value !== old) return null
  if (old && typed.length === 2 && typed.includes(old)) {
    return fillFrom(digits, box, typed.replace(old, ''))
  }
  return fillFrom(digits, box, typed)
}

export function eraseWith(key: 'Backspace' | 'Delete', digits: Digits, box: number): DigitEdit {
  const stepsBack = key === 'Backspace' && !digits[box] && box > 0
  return cleared(digits, stepsBack ? box - 1 : box)
}
