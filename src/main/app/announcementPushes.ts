import type { KeloMain } from '../keloApi/contract.ts'
import type { Lifecycle } from '../shell/shell.ts'
import type { AppContext } from './context.ts'

interface InvalidationContext extends Pick<AppContext, 'recording'> {
  shell: { lifecycle: Pick<Lifecycle, 'onAboutToQuit'> }
  window: Pick<AppContext['window'], 'push'>
  nativeDialogs: Pick<AppContext['nativeDialogs'], 'subscribeNativeDialogs'>
}

/** Tells the page to take its announcements down whenever the moment for them may have passed. */
export function pushAnnouncementInvalidations(
  { shell, window, nativeDialogs, recording }: InvalidationContext,
  kelo: Pick<KeloMain, 'onAnnouncementsChange'>,
): void {
  const invalidateAnnouncements = () => window.push('kelo:announcements:invalidated')

  shell.lifecycle.onAboutToQuit(nativeDialogs.subscribeNativeDialogs(invalidateAnnouncements))
  kelo.onAnnouncementsChange(invalidateAnnouncements)
  // A recording reports every second, and each push makes the page ask for the feed again.
  recording.onReport(({ phase }, previous) => {
    if (phase !== previous?.phase && (phase === 'recording' || phase === 'paused'))
      invalidateAnnouncements()
  })
}
