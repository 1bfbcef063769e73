import os from 'node:os'

/** Makes this process yield to interactive work, such as the call that the user is still in. */
export function lowerOwnPriority(setPriority: (priority: number) => void = os.setPriority): void {
  try {
    setPriority(os.constants.priority.PRIORITY_BELOW_NORMAL)
  } catch (error) {
    // A locked-down machine may refuse; the work then simply runs at normal priority.
    const kind = error instanceof Error ? error.constructor.name : typeof error
    console.warn(`Kelo: could not lower speech worker priority (${kind})`)
  }
}
