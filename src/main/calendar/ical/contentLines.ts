export type Parameters = ReadonlyMap<string, string>

export interface Property {
  /** In upper case, as are the names of the parameters. */
  name: string
  /** Their values as written, quotes included. */
  parameters: Parameters
  value: string
}

/** The logical lines of a text: one that begins with a space or a tab continues the one before. */
export function unfoldLines(text: string): string[] {
  const lines: string[] = []
  for (const line of text.split(/\r?\n/)) {
    const continues = lines.length > 0 && (line[0] === ' ' || line[0] === '\t')
    if (continues) lines[lines.length - 1] += line.slice(1)
    else if (line !== '') lines.push(line)
  }
  return lines
}

/** Undefined for a line without a colon. A colon or semicolon in double quotes splits nothing. */
export function parsePropertyLine(line: string): Property | undefined {
  const head: string[] = []
  let pieceStart = 0

  for (let at = 0; at < line.length; at += 1) {
    const char = line[at]
    if (char === '"') {
      // A quote that is never closed is an ordinary character.
      at = Math.max(at, line.indexOf('"', at + 1))
    } else if (char === ';' || char === ':') {
      head.push(line.slice(pieceStart, at))
      pieceStart = at + 1
      if (char === ':') return toProperty(head, line.slice(pieceStart))
    }
  }
  return undefined
}

function toProperty([name = '', ...pieces]: string[], value: string): Property {
  const parameters = new Map<string, string>()
  for (const piece of pieces) {
    const equals = piece.indexOf('=')
    if (equals !== -1) parameters.set(piece.slice(0, equals).toUpperCase(), piece.slice(equals + 1))
  }
  return { name: name.toUpperCase(), parameters, value }
}

export function unquote(value: string): string {
  return value.length > 1 && value.startsWith('"') && value.endsWith('"')
    ? value.slice(1, -1)
    : value
}
