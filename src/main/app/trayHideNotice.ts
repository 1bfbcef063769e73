import type { Settings } from '../settings/settings.ts'
import type { Notice } from '../shell/desktop.ts'
import type { Shell } from '../shell/shell.ts'

/** Windows users expect the close button to quit, so they are told once where Kelo went. */
export function maybeNotifyTrayHide(
  { machine, notifications }: Pick<Shell, 'machine' | 'notifications'>,
  settings: Settings,
  notice: Notice,
): void {
  if (machine.platform !== 'win32' || settings.read().trayHideNoticeShown) return
  if (!notifications.isSupported()) return
  settings.patch({ trayHideNoticeShown: true })
  notifications.show(notice)
}
