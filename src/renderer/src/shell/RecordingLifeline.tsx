import { Component, type ReactNode } from 'react'
import { CompactTransport } from '../screens/recording/Transport.tsx'
import { isCapturing } from '../state/recordingState.ts'
import { useAppState } from '../state/useApp.ts'
import './shell.css'

function BareTransport() {
  const isRecording = useAppState((state) => isCapturing(state.recording.phase))
  return (
    isRecording && (
      <main className="recording-lifeline card">
        <CompactTransport narrow={false} />
      </main>
    )
  )
}

/**
 * A view that throws would take the state down with it, and so every way of stopping and saving a
 * running recording. This ends the fall short of the state, and leaves the recording its controls.
 */
export class RecordingLifeline extends Component<{ children: ReactNode }> {
  override state = { failed: false }

  static getDerivedStateFromError = () => ({ failed: true })

  override render() {
    return this.state.failed ? <BareTransport /> : this.props.children
  }
}
