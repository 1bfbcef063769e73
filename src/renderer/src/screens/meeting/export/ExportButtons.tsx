/*
 * Offers one text for export in two ways, as a copy and as a file, each with its own button and
 * its own feedback. A press runs the export, tells the owner through `onExported` when it
 * succeeded, and then sets the feedback. That feedback replaces the button's resting look and is
 * also handed to `useSaid` as words.
 */
import { Icon } from '@kelo/ui'
import { cutText, FILE_NAME_MAX } from '@kelo/validation'
import { useTranslation } from 'react-i18next'
import { tipLabel } from '../../../components/tooltip/tip.ts'
import { copyText } from '../../../lib/browser/copyText.ts'
import { once } from '../../../lib/browser/doubleClick.ts'
import { useSaid } from '../../../lib/speech.ts'
import { useFeedback } from '../../../lib/useFeedback.ts'
import { useAppActions } from '../../../state/useApp.ts'

/**
 * The keys serve as translation keys for the button's label too, so a new look needs a text of the
 * same name in `meetingDetail`.
 */
const LOOKS = {
  copy: { icon: 'copy', className: 'icon-btn' },
  copied: { icon: 'check', className: 'icon-btn done' },
  download: { icon: 'download', className: 'icon-btn' },
  downloaded: { icon: 'check', className: 'icon-btn done' },
  downloadError: { icon: 'x', className: 'icon-btn failed' },
} as const

interface ExportButtonProps {
  look: keyof typeof LOOKS
  disabled?: boolean | undefined
  onClick: () => void
}

function ExportButton({ look, disabled, onClick }: ExportButtonProps) {
  const { t } = useTranslation('meetingDetail')
  const { icon, className } = LOOKS[look]
  return (
    <button
      type="button"
      className={className}
      disabled={disabled}
      {...tipLabel(t(look))}
      onClick={once(onClick)}
    >
      <Icon name={icon} size={15} />
    </button>
  )
}

interface ExportButtonsProps {
  /**
   * A function, so that the text is put together at the press and not at each render.
   */
  text: () => string
  fileName: string
  disabled?: boolean
  onExported?: (kind: 'copy' | 'download') => void
}

/** Copies a tab's text, or saves it as a Markdown file. */
export function ExportButtons({ text, fileName, disabled, onExported }: ExportButtonsProps) {
  const { t } = useTranslation('meetingDetail')
  const { saveText } = useAppActions()
  const [copyFeedback, showCopyFeedback] = useFeedback<'copied'>()
  const [downloadFeedback, showDownloadFeedback] = useFeedback<'downloaded' | 'downloadError'>()
  useSaid(copyFeedback && t(copyFeedback))
  useSaid(downloadFeedback && t(downloadFeedback))

  async function copy() {
    if (!(await copyText(text()))) return
    onExported?.('copy')
    showCopyFeedback('copied')
  }

  async function download() {
    // There are three ends: a false answer leaves the button as it was, a true one is reported and
    // shown, and a throw, whether from building the text or from saving it, shows the cross.
    try {
      // A title alone can be as long as a name may be.
      if (!(await saveText(cutText(fileName, FILE_NAME_MAX), text()))) return
      onExported?.('download')
      showDownloadFeedback('downloaded')
    } catch (error) {
      console.error('Kelo: saveText failed', error)
      showDownloadFeedback('downloadError')
    }
  }

  // With no feedback, null falls through to the resting look; 'copied' takes its place while it is
  // set.
  return (
    <>
      <ExportButton look={copyFeedback ?? 'copy'} disabled={disabled} onClick={copy} />
      <ExportButton look={downloadFeedback ?? 'download'} disabled={disabled} onClick={download} />
    </>
  )
}
