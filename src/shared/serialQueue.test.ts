/*
 * Checks order, failure and idleness of the queue with tasks that a test holds back, rejects or
 * nests.
 */
import { expect, test } from 'vitest'
import { createSerialQueue } from './serialQueue.ts'

test('runs the tasks of one key in order while other keys go ahead', async () => {
  const queue = createSerialQueue()
  const gate = Promise.withResolvers<void>()
  const done: string[] = []

  // `a1` stays pending until the gate opens, so `b1` can finish first only if its key does not
  // wait for this one.
  void queue.run('a', () => gate.promise.then(() => done.push('a1')))
  void queue.run('a', () => done.push('a2'))
  await queue.run('b', () => done.push('b1'))
  gate.resolve()
  await queue.idle()

  expect(done).toEqual(['b1', 'a1', 'a2'])
})

test('a failure reaches its own caller and does not block the next task', async () => {
  const queue = createSerialQueue()

  const failed = queue.run('a', () => Promise.reject(new Error('disk full')))
  const next = queue.run('a', () => 'saved')

  await expect(failed).rejects.toThrow('disk full')
  await expect(next).resolves.toBe('saved')
})

test('idle also waits for a task that another task queued', async () => {
  const queue = createSerialQueue()
  let finished = false

  // The outer task returns without awaiting the inner one, so `idle` has to look again after the
  // first tail has settled.
  void queue.run('a', () => {
    void queue.run('a', async () => {
      await new Promise(setImmediate)
      finished = true
    })
  })
  await queue.idle('a')

  expect(finished).toBe(true)
})
