import type { StandInBackend } from '../../support/backend/backend.ts'

/**
 * The usage events received so far whose names match, each as its name and its values. They leave
 * in batches up to ten seconds apart, so poll for them.
 */
export function usageEvents(backend: StandInBackend, names: RegExp): string[] {
  return backend
    .events()
    .filter(({ name }) => names.test(name))
    .map((event) =>
      [event.name, ...Object.values(('params' in event && event.params) || {})].join(' '),
    )
}
