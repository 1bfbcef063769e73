import { createListeners, type Subscribe, type Unsubscribe } from '../../../shared/listeners.ts'

/** `Stored` is what can be set; `State` adds what follows from it. */
export interface Store<Stored, State = Stored> {
  /** The latest state: the same object until something changes. */
  get(): State
  set(change: Partial<Stored> | ((state: State) => Partial<Stored>)): void
  /** Subscribers hear of everything that `work` sets as one change. */
  batch(work: () => void): void
  subscribe: Subscribe
  /** Calls `react` after each change of what `select` gives (see `isSame`), but not at once. */
  watch<T>(select: (state: State) => T, react: (value: T, previous: T) => void): Unsubscribe
}

const isBundle = (value: unknown): value is Record<string, unknown> =>
  Array.isArray(value) || (value instanceof Object && value.constructor === Object)

/** Lists and plain records are compared member by member, so a selector may build a fresh one. */
export function isSame(a: unknown, b: unknown): boolean {
  if (Object.is(a, b)) return true
  if (!isBundle(a) || !isBundle(b)) return false
  const keys = Object.keys(a)
  return (
    keys.length === Object.keys(b).length &&
    keys.every((key) => key in b && Object.is(a[key], b[key]))
  )
}

/** A record outside React. `derive` keeps the members that follow from others up to date. */
export function createStore<State extends Stored, Stored extends object = State>(
  initial: State,
  derive: (next: State, previous: State) => State = (next) => next,
): Store<Stored, State> {
  const listeners = createListeners()
  let state = initial
  let announced = state
  let isHeld = false

  function batch(work: () => void): void {
    if (isHeld) {
      work()
      return
    }
    isHeld = true
    try {
      work()
      // What a subscriber sets is announced in a further round, never in the middle of this one.
      while (announced !== state) {
        announced = state
        listeners.emit()
      }
    } finally {
      isHeld = false
    }
  }

  return {
    get: () => state,
    batch,
    subscribe: listeners.add,

    set(change) {
      const next = { ...state, ...(typeof change === 'function' ? change(state) : change) }
      if (isSame(next, state)) return
      batch(() => {
        state = derive(next, state)
      })
    },

    watch(select, react) {
      let seen = select(state)
      return listeners.add(() => {
        const previous = seen
        seen = select(state)
        if (!isSame(seen, previous)) react(seen, previous)
      })
    },
  }
}
