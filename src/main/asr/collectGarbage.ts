import { setImmediate } from 'node:timers/promises'
import v8 from 'node:v8'
import vm from 'node:vm'

v8.setFlagsFromString('--expose-gc')
export const collectGarbage: () => void = vm.runInNewContext('globalThis.gc')

/** Frees what native code holds for unused objects. A small heap would not be collected for hours. */
export async function freeNativeMemory(): Promise<void> {
  collectGarbage()
  // Native finalizers run only once the event loop turns.
  await setImmediate()
}
