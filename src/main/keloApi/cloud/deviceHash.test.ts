/*
 * Checks with a counting stub that the identifier is read once, whether the read succeeds or
 * throws.
 */
import { expect, test, vi } from 'vitest'
import { createDeviceHash } from './deviceHash.ts'

test('hashes the identifier, which is read once', () => {
  const read = vi.fn(() => 'abc')
  const deviceHash = createDeviceHash(read)

  // The standard SHA-256 test vector for `abc`, in hex.
  expect(deviceHash()).toBe('ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad')
  expect(deviceHash()).toBe(deviceHash())
  expect(read).toHaveBeenCalledOnce()
})

test('a machine without an identifier has no hash and is not asked again', () => {
  const read = vi.fn((): string => {
    throw new Error('none')
  })
  const deviceHash = createDeviceHash(read)

  // The failure is remembered too, although its result is undefined.
  expect([deviceHash(), deviceHash()]).toEqual([undefined, undefined])
  expect(read).toHaveBeenCalledOnce()
})
