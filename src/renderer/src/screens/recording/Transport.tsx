/*
 * Provides the status, the clock and the buttons of a recording, separately for the full layout
 * and joined in a strip for the compact one. Each part subscribes to just what it shows, and only
 * the clock follows the elapsed seconds, so a tick leaves the buttons and the status alone.
 * Starting a recording is not offered here.
 */
import { classNames, Icon } from '@kelo/ui'
import { formatNoteTc } from '@kelo/validation'
import { useTranslation } from 'react-i18next'
import { useRecordingElapsedSec } from '../../audio/recordingClock.ts'
import { once } from '../../lib/browser/doubleClick.ts'
import { useAppActions, useAppState } from '../../state/useApp.ts'
import './transport.css'

interface TransportProps {
  /** Chooses the shorter label for Stop. */
  narrow: boolean
  /** Without it there is no Cancel. */
  onCancel?: () => void
}

/**
 * Every phase other than 'paused' counts as running. The waveform uses this hook too, so that it
 * stops together with the status.
 */
export const usePaused = () => useAppState((state) => state.recording.phase === 'paused')

export function Status() {
  const { t } = useTranslation('recording')
  const paused = usePaused()
  return (
    <div role="status" className={classNames('rec-status', paused && 'paused')}>
      {paused ? <Icon name="pause" size={12} /> : <span className="dot" />}
      <span className="rec-status-caption">{t(paused ? 'statusPaused' : 'statusRecording')}</span>
    </div>
  )
}

/** Kept outside the status, or a screen reader would announce every second. */
export function Clock() {
  return <div className="rec-clock mono">{formatNoteTc(useRecordingElapsedSec())}</div>
}

/**
 * Pause and Resume share one button, hence the `once` around its handler: the second click of a
 * double click would otherwise undo the first.
 */
export function TransportButtons({ narrow, onCancel }: TransportProps) {
  const { t } = useTranslation('recording')
  const { pauseRecording, resumeRecording, stopRecording } = useAppActions()
  const transcribes = useAppState((state) => state.recording.transcribeOnStop)
  const paused = usePaused()
  // Applies only if the recording will be transcribed on stop. Otherwise the button reads
  // stopSaveButton in both layouts.
  const transcribeLabel = narrow ? 'stopCompactButton' : 'stopButton'
  // The selector counts from the end because Cancel is optional: in Cancel, Pause, Stop as well as
  // in Pause, Stop, the second from last is Pause.
  return (
    // Where another layout draws them anew, Pause has the focus.
    <div className="rec-buttons" data-focus-heir=".rec-buttons > :nth-last-child(2)">
      {onCancel && (
        <button type="button" className="btn ghost" onClick={onCancel}>
          {t('cancelButton')}
        </button>
      )}
      <button
        type="button"
        className="btn"
        onClick={once(paused ? resumeRecording : pauseRecording)}
      >
        <Icon name={paused ? 'play' : 'pause'} size={14} />
        {t(paused ? 'resumeButton' : 'pauseButton')}
      </button>
      <button
        type="button"
        className="btn primary"
        data-coach="record-stop"
        onClick={stopRecording}
      >
        <Icon name="stop" size={14} />
        {t(transcribes ? transcribeLabel : 'stopSaveButton')}
      </button>
    </div>
  )
}

/** The whole transport in one strip, for where the big clock has no room. */
export function CompactTransport(props: TransportProps) {
  return (
    <div className="rec-strip">
      <Status />
      <Clock />
      <TransportButtons {...props} />
    </div>
  )
}
