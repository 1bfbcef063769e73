// Enough XML for a CalDAV answer. It only moves forward and builds no tree, so that its time and
// memory stay in proportion to the input whatever a server sends.

const MAX_TAG_NAME = 64
const NAME_ENDS = '>/ \t\n\r'
const CDATA_START = '<![CDATA['
const CDATA_END = ']]>'

const REFERENCE = /&([^&;]{1,9});/g
const NAMED_ENTITIES = new Map([
  ['lt', '<'],
  ['gt', '>'],
  ['amp', '&'],
  ['quot', '"'],
  ['apos', "'"],
])

interface ScannedTag {
  /** The start tag's text after its name, unparsed. */
  attrs: string
  /** Child elements stay in it as text: scan it again to find them. */
  content: string
}

/** The elements of one local name under any prefix. The first closing tag of that name ends one. */
export function extractTags(xml: string, localName: string, maxItems: number): ScannedTag[] {
  const tags: ScannedTag[] = []
  let position = 0

  while (tags.length < maxItems) {
    const opening = findTag(xml, '<', localName, position)
    const openingEnd = opening ? xml.indexOf('>', opening.nameEnd) : -1
    if (!opening || openingEnd === -1) break
    const attrs = xml.slice(opening.nameEnd, openingEnd)

    if (attrs.endsWith('/')) {
      tags.push({ attrs, content: '' })
      position = openingEnd + 1
      continue
    }
    const closing = findTag(xml, '</', localName, openingEnd + 1)
    if (!closing) break
    tags.push({ attrs, content: decodeContent(xml.slice(openingEnd + 1, closing.start)) })
    position = closing.nameEnd
  }
  return tags
}

export function extractTagContents(xml: string, localName: string, maxItems: number): string[] {
  return extractTags(xml, localName, maxItems).map(({ content }) => content)
}

/** One pass: what a reference produced is never decoded again. */
export function decodeXmlEntities(text: string): string {
  return text.replace(REFERENCE, (reference, name: string) => {
    if (!name.startsWith('#')) return NAMED_ENTITIES.get(name) ?? reference
    const isHex = name[1] === 'x' || name[1] === 'X'
    const codePoint = isHex
      ? Number.parseInt(name.slice(2), 16)
      : Number.parseInt(name.slice(1), 10)
    return codePoint >= 1 && codePoint <= 0x10ffff ? String.fromCodePoint(codePoint) : reference
  })
}

function findTag(xml: string, opener: '<' | '</', localName: string, from: number) {
  for (
    let start = xml.indexOf(opener, from);
    start !== -1;
    start = xml.indexOf(opener, start + 1)
  ) {
    const name = readName(xml, start + opener.length)
    if (name && name.slice(name.lastIndexOf(':') + 1) === localName) {
      return { start, nameEnd: start + opener.length + name.length }
    }
  }
  return undefined
}

/** Empty where no tag's name begins. */
function readName(xml: string, start: number): string {
  for (let at = start; at <= start + MAX_TAG_NAME; at += 1) {
    const char = xml[at]
    if (char === undefined || char === '<') break
    if (NAME_ENDS.includes(char)) return xml.slice(start, at)
  }
  return ''
}

function decodeContent(raw: string): string {
  const trimmed = raw.trim()
  const isCdata = trimmed.startsWith(CDATA_START) && trimmed.endsWith(CDATA_END)
  return isCdata ? trimmed.slice(CDATA_START.length, -CDATA_END.length) : decodeXmlEntities(raw)
}
