import { useTranslation } from 'react-i18next'
import { useRecordingElapsedSec } from '../../audio/recordingClock.ts'
import { formatElapsed } from '../../lib/formatClock.ts'

export function RecordingPillBody({ onClick }: { onClick: () => void }) {
  const { t } = useTranslation('recording')
  const seconds = useRecordingElapsedSec()

  return (
    <button type="button" className="floating recording" onClick={onClick}>
      <span className="dot" />
      <span className="sr-only">{t('statusRecording')}</span>
      {/* In the name, every second would be read out while the button has the focus. */}
      <span aria-hidden>{formatElapsed(seconds)}</span>
    </button>
  )
}
