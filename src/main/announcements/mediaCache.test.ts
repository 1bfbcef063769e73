/*
 * Runs the picture cache against real folders on disk. One test covers what is refused or not
 * found: wrong content, another namespace, a damaged file. The other fills the folder to just
 * below a limit and checks which files give way.
 */
import { createHash, randomUUID } from 'node:crypto'
import fs from 'node:fs'
import path from 'node:path'
import { expect, test } from 'vitest'
import { tempDir } from '../../../test/support/tempDir.ts'
import { AnnouncementMediaCache } from './mediaCache.ts'

const MIB = 1024 * 1024
const sha256 = (text: string) => createHash('sha256').update(text).digest('hex')

function aPicture(content = 'picture') {
  const checksum = sha256(content)
  const asset = { id: randomUUID(), checksum, mime: 'image/png', bytes: content.length } as const
  return [asset, `data:image/png;base64,${btoa(content)}`] as const
}

function openCache() {
  const folder = path.join(tempDir(), 'media')
  return { folder, cache: new AnnouncementMediaCache(folder) }
}

test('a picture is served to its own namespace, and only while it is intact', async () => {
  const { cache, folder } = openCache()
  const [asset, dataUrl] = aPicture()
  // "PICTURE" has the same 7 bytes as "picture", so only the checksum can refuse it. That happens
  // before the folder is made.
  await expect(cache.write('account:a', asset, aPicture('PICTURE')[1])).rejects.toThrow('integrity')
  expect(fs.existsSync(folder)).toBe(false)

  await cache.write('account:a', asset, dataUrl)
  expect(await cache.read('account:a', asset)).toBe(dataUrl)
  expect(await cache.read('account:b', asset)).toBeNull()

  const file = path.join(folder, sha256(`account:a:${asset.id}:${asset.checksum}`))
  expect([folder, file].map((one) => fs.statSync(one).mode & 0o777)).toEqual([0o700, 0o600])
  // The first damage keeps the size and fails the checksum; the second fails by its size alone.
  for (const damage of ['PICTURE', 'pic']) {
    fs.writeFileSync(file, damage)
    expect(await cache.read('account:a', asset)).toBeNull()
  }
})

// With 199 files the first picture fits, and the next two each push out one. In the other case the
// files hold 50 MiB less 19 bytes; three pictures of 7 bytes end 2 over, which the two oldest, of
// one byte each, make up for.
test.each([
  { limit: '200 files', sizes: Array<number>(199).fill(1) },
  { limit: '50 MiB', sizes: [1, 1, 1, 50 * MIB - 22] },
])('the two oldest pictures make room for three more within $limit', async ({ sizes }) => {
  const { cache, folder } = openCache()
  fs.mkdirSync(folder)
  // The names sort against the ages.
  const oldestFirst = sizes.map((size, index) => {
    const file = path.join(folder, String(999 - index))
    fs.writeFileSync(file, '')
    fs.truncateSync(file, size)
    fs.utimesSync(file, index, index)
    return file
  })

  const pictures = [aPicture(), aPicture(), aPicture()]
  // Started together: the counts hold only if each save sees the files of the one before.
  await Promise.all(pictures.map((picture) => cache.write('guest', ...picture)))

  expect(oldestFirst.filter((file) => !fs.existsSync(file))).toEqual(oldestFirst.slice(0, 2))
  expect(fs.readdirSync(folder)).toHaveLength(sizes.length + 1)
})
