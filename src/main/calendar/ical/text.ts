export function unescapeIcsText(text: string): string {
  return text.replace(/\\([\\;,nN])/g, (_, char: string) =>
    char === 'n' || char === 'N' ? '\n' : char,
  )
}

/** Some systems escape an invitation twice, so escapes that survive one pass get a second. */
export function unescapeIcsTextLenient(text: string): string {
  const once = unescapeIcsText(text)
  return /\\[;,nN]/.test(once) ? unescapeIcsText(once) : once
}

export function toSingleLine(text: string): string {
  return text
    .replace(/[\p{Cc}\u2028\u2029]/gu, ' ')
    .replace(/ {2,}/g, ' ')
    .trim()
}

export function toMultiLine(text: string): string {
  return text
    .replace(/\r\n?/g, '\n')
    .replace(/(?!\n)[\p{Cc}\u2028\u2029]/gu, '')
    .trim()
}
