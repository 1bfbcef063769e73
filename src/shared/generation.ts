/** Tells whether the work that took it is still the current one. */
export type IsCurrent = () => boolean

/** The one rule for stale answers: take a check before awaiting, and ask it afterwards. */
export interface Generation {
  /** Makes all earlier work stale, and gives the check for the work that starts now. */
  next(): IsCurrent
  /** Gives a check that holds until the next call of `next`. */
  current(): IsCurrent
}

export function createGeneration(): Generation {
  let latest = 0

  function current(): IsCurrent {
    const mine = latest
    return () => mine === latest
  }

  return {
    current,
    next() {
      latest += 1
      return current()
    },
  }
}
