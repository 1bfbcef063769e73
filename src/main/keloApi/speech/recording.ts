import { SAMPLE_RATE } from '../../audio/ffmpeg.ts'
import type { Members } from '../members.ts'
import type { Stops } from './stops.ts'

export function recordingMembers({ stops }: { stops: Stops }) {
  return {
    transcribe: (request) => stops.meetingOf(request, true),
    saveRecordingAudioOnly: (request) => stops.meetingOf(request, false),

    // Capture runs in the page, so these three have nothing to do here.
    startCapture: async () => ({ startedAt: Date.now() }),
    stopCapture: async () => ({ path: stops.lastWav(), sampleRate: SAMPLE_RATE }),
    cancelRecording: async () => {},
  } satisfies Members
}
