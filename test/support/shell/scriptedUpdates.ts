/*
 * Gives the code under test an updater and keeps the options that it opens with. The test then
 * calls `report`, which passes an event to the handlers in those options. So `open` has to come
 * first, and after a second `open` the events go to the newer handlers.
 */
import type {
  NativeUpdaterEvents,
  NativeUpdaterOptions,
  NativeUpdates,
} from '../../../src/main/shell/nativeUpdates.ts'

export type UpdaterCall = 'check' | 'download' | 'cancel' | 'install' | 'move'

/** A native updater that only notes what it is asked, and reports what the test tells it to. */
export function createScriptedUpdates(
  executablePath = '/Applications/Kelo.app/Contents/MacOS/Kelo',
) {
  const calls: UpdaterCall[] = []
  // Returns a function, so the call is noted when that function runs and not while the object is
  // built.
  const note = (call: UpdaterCall) => () => void calls.push(call)
  let opened: NativeUpdaterOptions | undefined

  const updates: NativeUpdates = {
    executablePath,
    moveToApplications: note('move'),
    open(options) {
      opened = options
      return {
        checkForUpdates: async () => calls.push('check'),
        download() {
          calls.push('download')
          // A cancel is only noted: no event follows unless the test reports one.
          return { cancel: note('cancel') }
        },
        quitAndInstall: note('install'),
      }
    },
  }

  function report<Name extends keyof NativeUpdaterEvents>(
    name: Name,
    ...args: Parameters<NativeUpdaterEvents[Name]>
  ): void {
    if (!opened) throw new Error('this run has no updater')
    Reflect.apply(opened.events[name], undefined, args)
  }

  return { updates, calls, report }
}
