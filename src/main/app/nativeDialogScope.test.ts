/*
 * Opens two dialogs at once on a scripted desktop and follows the count that listeners receive.
 */
import { expect, test } from 'vitest'
import { createScriptedDesktop } from '../../../test/support/shell/scriptedDesktop.ts'
import { createNativeDialogScope } from './nativeDialogScope.ts'

test('overlapping dialogs are counted until they settle, whatever a listener does', async () => {
  const { desktop, user } = createScriptedDesktop()
  const scope = createNativeDialogScope(desktop.dialogs)
  const counts: number[] = []
  // Subscribed first, so the second listener hears something only if this one's error is caught.
  scope.subscribeNativeDialogs(() => {
    throw new Error('a broken listener')
  })
  scope.subscribeNativeDialogs((count) => counts.push(count))

  user.willAnswer('pickFolder', 'hold')
  const folder = scope.dialogs.pickFolder({ title: '', defaultPath: '' })
  user.willAnswer('pickFile', { fail: 'no display' })
  await expect(scope.dialogs.pickFile({ title: '', filters: [] })).rejects.toThrow('no display')
  expect(scope.getNativeDialogCount()).toBe(1)

  user.answerHeld('pickFolder', '/meetings')
  await expect(folder).resolves.toBe('/meetings')
  // Folder opens, file opens, file fails, folder is answered: a rejected dialog is counted down
  // like an answered one.
  expect(counts).toEqual([1, 2, 1, 0])
})
