import type { IsCurrent } from '../../../../shared/generation.ts'
import type { AppStore } from '../appStore.ts'

/** Take it before a request. It holds until somebody signs in or out. */
export function sameAccount(store: Pick<AppStore, 'get'>): IsCurrent {
  const epoch = store.get().sessionEpoch
  return () => store.get().sessionEpoch === epoch
}
