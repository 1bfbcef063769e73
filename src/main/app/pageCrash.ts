import type { AppContext } from './context.ts'

/** Capture runs in the page, so its crash ends a recording, and leaves nobody to report that. */
export function watchForPageCrash({ shell, window, recording, translator }: AppContext): void {
  const { t } = translator

  window.on('pageGone', async () => {
    const isLost = recording.isWithPage()
    recording.forgetPages()
    if (!isLost) return

    const opensWindow = await shell.dialogs.confirm({
      message: t('recordingLostMessage'),
      detail: t('recordingLostDetail'),
      cancelLabel: t('recordingLostClose'),
      confirmLabel: t('trayOpenKelo'),
    })
    if (opensWindow) window.focus()
  })
}
