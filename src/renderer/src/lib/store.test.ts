/*
 * Checks how changes are grouped and ordered for watchers of one store.
 */
import { expect, test } from 'vitest'
import { createStore } from './store.ts'

test('a watcher sees a batch as one change, and what it sets reaches the others in turn', () => {
  const store = createStore({ route: 'library', step: 0, other: 0 })
  const seen: unknown[] = []
  store.watch(
    ({ route, step }) => [route, step],
    (value) => seen.push(value),
  )
  store.watch(
    ({ route }) => route,
    () => store.set({ step: 0 }),
  )

  store.set({ other: 1 })
  store.batch(() => {
    store.set({ route: 'search' })
    store.set(({ step }) => ({ step: step + 1 }))
  })

  // The batch arrives as step 1. The route watcher then sets step 0 during that round, so it is
  // announced in a second one.
  expect(seen).toEqual([
    ['search', 1],
    ['search', 0],
  ])
})
