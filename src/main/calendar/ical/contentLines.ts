export type Parameters = ReadonlyMap<string, string>

export interface Property {
  /** In upper case, as are the names of the parameters. */
  name: string
  /** Their values as written, quotes included. */
  parameters: Parameters
  value: string
}

const NO_PARAMETERS: Parameters = new Map()

/** The logical lines of a text: one that begins with a space or a tab continues the one before. */
export function* unfoldLines(text: string): Generator<string> {
  let logical = ''
  for (let start = 0; start < text.length; ) {
    const found = text.indexOf('\n', start)
    const end = found === -1 ? text.length : found
    const line = text.slice(start, text[found - 1] === '\r' ? end - 1 : end)
    start = end + 1

    if (logical && (line[0] === ' ' || line[0] === '\t')) logical += line.slice(1)
    else if (line) {
      if (logical) yield logical
      logical = line
    }
  }
  if (logical) yield logical
}

/** Undefined for a line without a colon. A colon or semicolon in double quotes splits nothing. */
export function parsePropertyLine(line: string): Property | undefined {
  let name: string | undefined
  let parameters: Map<string, string> | undefined
  let pieceStart = 0
  let equals = -1

  for (let at = 0; at < line.length; at += 1) {
    const char = line[at]
    if (char === '"') {
      // A quote that is never closed is an ordinary character.
      at = Math.max(at, line.indexOf('"', at + 1))
    } else if (char === '=' && equals < pieceStart) {
      equals = at
    } else if (char === ';' || char === ':') {
      if (name === undefined) {
        name = line.slice(0, at).toUpperCase()
      } else if (equals >= pieceStart) {
        parameters ??= new Map()
        parameters.set(line.slice(pieceStart, equals).toUpperCase(), line.slice(equals + 1, at))
      }
      pieceStart = at + 1
      if (char === ':') {
        return { name, parameters: parameters ?? NO_PARAMETERS, value: line.slice(pieceStart) }
      }
    }
  }
  return undefined
}

export function unquote(value: string): string {
  return value.length > 1 && value.startsWith('"') && value.endsWith('"')
    ? value.slice(1, -1)
    : value
}
