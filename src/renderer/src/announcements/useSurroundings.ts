import { useMemo, useSyncExternalStore } from 'react'
import { subscribeModals, userModalCount } from '../components/overlay/modalStack.ts'
import type { State } from '../state/appStore.ts'
import { isCapturing } from '../state/recordingState.ts'
import { useAppState } from '../state/useApp.ts'
import { gateOf } from '../state/window/gate.ts'
import type { Surroundings } from './lifecycle.ts'

function isBusy(state: State): boolean {
  return gateOf(state) !== null || state.recordingPreparing || isCapturing(state.recording.phase)
}

/** The same record for as long as nothing in it changes. */
export function useSurroundings(): Surroundings {
  const account = useAppState((state) => state.auth?.email ?? null)
  const route = useAppState((state) => state.route)
  const visits = useAppState((state) => state.visits)
  const busy = useAppState(isBusy)
  const hasDialog = useSyncExternalStore(subscribeModals, () => userModalCount() > 0)
  const blocked = busy || hasDialog
  return useMemo(() => ({ account, route, visits, blocked }), [account, route, visits, blocked])
}
