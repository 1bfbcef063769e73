import { Component, type ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { CompactTransport } from '../screens/recording/Transport.tsx'
import { isCapturing } from '../state/recordingState.ts'
import { useAppActions, useAppState } from '../state/useApp.ts'
import './shell.css'

function BrokenView({ onRetry }: { onRetry: () => void }) {
  const { t } = useTranslation('common')
  const { go, toggleAgent } = useAppActions()
  const isRecording = useAppState((state) => isCapturing(state.recording.phase))
  const isAgentOpen = useAppState((state) => state.agentOpen)

  function openLibrary() {
    // It would stay beside the library, and may be what could not be drawn.
    if (isAgentOpen) toggleAgent()
    go('library')
    onRetry()
  }

  return (
    <main className="recording-lifeline card">
      {isRecording && <CompactTransport narrow={false} />}
      <div role="alert">
        <h1>{t('brokenView.title')}</h1>
        <p>{t('brokenView.body')}</p>
      </div>
      <button type="button" className="btn primary" onClick={openLibrary}>
        {t('brokenView.openLibrary')}
      </button>
    </main>
  )
}

/**
 * A view that throws would take the state down with it, and so every way of stopping and saving a
 * running recording. This ends the fall short of the state, leaves the recording its controls, and
 * offers a way back.
 */
export class RecordingLifeline extends Component<{ children: ReactNode }> {
  override state = { failed: false }

  static getDerivedStateFromError = () => ({ failed: true })

  override render() {
    if (!this.state.failed) return this.props.children
    return <BrokenView onRetry={() => this.setState({ failed: false })} />
  }
}
