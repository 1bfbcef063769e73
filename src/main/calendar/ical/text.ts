// These copy a text unit by unit. Over the millions of matches that a hostile feed can hold,
// `replace` blocks the main process for seconds and takes hundreds of megabytes.

const unitOf = (char: string) => char.charCodeAt(0)

const BACKSLASH = unitOf('\\')
const SPACE = unitOf(' ')
const CR = unitOf('\r')
const LF = unitOf('\n')

const UNESCAPED = new Map([
  ...[...'\\;,'].map((char) => [unitOf(char), unitOf(char)] as const),
  ...[...'nN'].map((char) => [unitOf(char), LF] as const),
])

/** A control character, or Unicode's separator of lines or of paragraphs. */
function isControl(unit: number): boolean {
  return unit < 0x20 || (unit >= 0x7f && unit <= 0x9f) || unit === 0x2028 || unit === 0x2029
}

/** The text made of what `convert` answers for each unit. Undefined leaves that unit out. */
function rewrite(text: string, convert: (unit: number, next: number) => number | undefined) {
  const bytes = Buffer.allocUnsafe(2 * text.length)
  let end = 0
  for (let at = 0; at < text.length; at += 1) {
    const unit = convert(text.charCodeAt(at), text.charCodeAt(at + 1))
    if (unit !== undefined) end = bytes.writeUInt16LE(unit, end)
  }
  return bytes.toString('utf16le', 0, end)
}

export function unescapeIcsText(text: string): string {
  if (!text.includes('\\')) return text
  let isEscaped = false
  return rewrite(text, (unit, next) => {
    if (isEscaped) {
      isEscaped = false
      return UNESCAPED.get(unit)
    }
    isEscaped = unit === BACKSLASH && UNESCAPED.has(next)
    return isEscaped ? undefined : unit
  })
}

/** Some systems escape an invitation twice, so escapes that survive one pass get a second. */
export function unescapeIcsTextLenient(text: string): string {
  const once = unescapeIcsText(text)
  return /\\[;,nN]/.test(once) ? unescapeIcsText(once) : once
}

export function toSingleLine(text: string): string {
  const isBlank = (unit: number) => unit === SPACE || isControl(unit)
  return rewrite(text, (unit, next) => {
    if (!isBlank(unit)) return unit
    return isBlank(next) ? undefined : SPACE
  }).trim()
}

export function toMultiLine(text: string): string {
  return rewrite(text, (unit, next) => {
    if (unit === LF || (unit === CR && next !== LF)) return LF
    return isControl(unit) ? undefined : unit
  }).trim()
}
