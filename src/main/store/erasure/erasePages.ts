import fs from 'node:fs'

/** The kinds of tree pages, by their first byte. Any other page begins with a page's number. */
const INDEX_INTERIOR = 2
const TABLE_INTERIOR = 5
const INDEX_LEAF = 10
const TABLE_LEAF = 13
const TREE_PAGES = [INDEX_INTERIOR, TABLE_INTERIOR, INDEX_LEAF, TABLE_LEAF]

/** Up to here, the first byte of a page's number is 0: 64 GB of the usual pages. */
export const MAX_PAGES = 2 ** 24

/** Behind one of SQLite's numbers of varying length. */
function varintEnd(page: Buffer, start: number): number {
  let end = start + 1
  while (end < start + 9 && page.readUInt8(end - 1) >= 128) end += 1
  return end
}

/** Such a number, if it fits into 32 bits, as every length does. */
function readVarint(page: Buffer, start: number): number {
  let value = 0
  for (let at = start; ; at += 1) {
    const byte = page.readUInt8(at)
    value = value * 128 + (byte & 127)
    if (byte < 128) return value
  }
}

/**
 * Zeroes what holds nothing in `count` pages of a SQLite file from `first` on, and tells whether
 * there was anything. Nobody else may write to the file meanwhile, and no commit may be waiting
 * beside it. Bytes that hold something are not written at all, so a crash can harm none.
 */
export function erasePages(fd: number, first: number, count: number): boolean {
  const header = read(0, 100)
  const storedSize = header.readUInt16BE(16)
  const pageSize = storedSize === 1 ? 65_536 : storedSize
  const usableSize = pageSize - header.readUInt8(20)
  const zeros = Buffer.alloc(pageSize)
  let hasErased = false

  function read(at: number, length: number): Buffer {
    const bytes = Buffer.allocUnsafe(length)
    return bytes.subarray(0, fs.readSync(fd, bytes, 0, length, at))
  }

  const startOf = (page: number) => (page - 1) * pageSize
  const readPage = (page: number) => read(startOf(page), pageSize)

  function erase(page: number, content: Buffer, from: number, to = pageSize): void {
    if (from >= to || to > pageSize || content.compare(zeros, 0, to - from, from, to) === 0) return
    fs.writeSync(fd, zeros, 0, to - from, startOf(page) + from)
    hasErased = true
  }

  /** Calls `visit` with each free page, and with how many of its bytes list others. */
  function eachFreePage(visit: (page: number, listBytes: number) => void): void {
    let list = header.subarray(32)
    let left = header.readUInt32BE(36)
    // In a damaged file the list may lead back into itself.
    for (let page = list.readUInt32BE(); page !== 0 && left > 0; page = list.readUInt32BE()) {
      list = readPage(page)
      const count = list.readUInt32BE(4)
      left -= 1 + count
      visit(page, 8 + 4 * count)
      for (let index = 0; index < count; index += 1) visit(list.readUInt32BE(8 + 4 * index), 0)
    }
  }

  /** How much of a row or key lies on its tree page, by the rules of the file format. */
  function bytesOnPage(kind: number, length: number): number {
    const most =
      kind === TABLE_LEAF ? usableSize - 35 : Math.floor(((usableSize - 12) * 64) / 255) - 23
    if (length <= most) return length
    const least = Math.floor(((usableSize - 12) * 32) / 255) - 23
    const filled = least + ((length - least) % (usableSize - 4))
    return filled <= most ? filled : least
  }

  /** Behind the last `length` bytes of a long row, which lie in a chain of pages of their own. */
  function eraseBehind(firstPage: number, length: number): void {
    let page = firstPage
    let left = length
    for (; left > usableSize - 4; left -= usableSize - 4)
      page = read(startOf(page), 4).readUInt32BE()
    erase(page, readPage(page), 4 + left)
  }

  function eraseOnTreePage(page: number, content: Buffer): void {
    const start = page === 1 ? 100 : 0
    const kind = content.readUInt8(start)
    const isInterior = kind === INDEX_INTERIOR || kind === TABLE_INTERIOR
    const cells = start + (isInterior ? 12 : 8)
    const cellCount = content.readUInt16BE(start + 3)
    erase(page, content, cells + 2 * cellCount, content.readUInt16BE(start + 5) || pageSize)

    for (let at = 0, gap = content.readUInt16BE(start + 1); gap > at; ) {
      erase(page, content, gap + 4, gap + content.readUInt16BE(gap + 2))
      at = gap
      gap = content.readUInt16BE(gap)
    }

    if (kind === TABLE_INTERIOR) return
    for (let index = 0; index < cellCount; index += 1) {
      const cell = content.readUInt16BE(cells + 2 * index) + (isInterior ? 4 : 0)
      const length = readVarint(content, cell)
      const onPage = bytesOnPage(kind, length)
      if (onPage === length) continue
      const keyEnd = varintEnd(content, cell)
      const data = kind === TABLE_LEAF ? varintEnd(content, keyEnd) : keyEnd
      eraseBehind(content.readUInt32BE(data + onPage), length - onPage)
    }
  }

  const range = read(startOf(first), count * pageSize)
  const inRange = (page: number) => page >= first && startOf(page - first + 1) < range.length
  const contentOf = (page: number) =>
    range.subarray((page - first) * pageSize).subarray(0, pageSize)
  const free = new Set<number>()
  eachFreePage((page, listBytes) => {
    if (!inRange(page)) return
    free.add(page)
    erase(page, contentOf(page), listBytes)
  })
  for (let page = first; inRange(page); page += 1) {
    const kind = contentOf(page).readUInt8(page === 1 ? 100 : 0)
    if (TREE_PAGES.includes(kind) && !free.has(page)) eraseOnTreePage(page, contentOf(page))
  }
  return hasErased
}
