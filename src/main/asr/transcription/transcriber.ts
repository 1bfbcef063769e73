import type { Meeting, Segment } from '@kelo/shared-types'
import { MAX_PARTICIPANTS } from '@kelo/validation'
import { buildMeeting, wholeMinutes } from '../newMeeting.ts'
import type {
  DiarizationResult,
  DiarSegment,
  ModelPaths,
  NewMeetingRequest,
  TranscribedAudio,
  WordTs,
} from '../records.ts'
import { openWav } from '../wav.ts'
import { type Corrections, loadCorrections } from './corrections.ts'
import { transcribeWithWords } from './decode.ts'
import { createRecognizer, type SherpaRecognizer } from './recognizer.ts'
import { assignSpeakers, buildSegments, buildSpeakers } from './segments.ts'
import { foldToCeiling } from './speakerLabels.ts'
import { renumberByFirstAppearance, sortByStart } from './turns.ts'
import { createWordCache } from './wordCache.ts'

function withSpeakers(segments: Segment[]): DiarizationResult {
  return { segments, speakers: buildSpeakers(segments) }
}

/** Where there are no words to count, each turn counts as one. */
function foldTurns(diarSegments: DiarSegment[], ceiling: number | null): DiarSegment[] {
  const turns = sortByStart(diarSegments)
  const slots = turns.map((turn) => turn.speaker)
  const labels = foldToCeiling(slots, ceiling)
  return renumberByFirstAppearance(
    turns.map((turn, index) => ({ ...turn, speaker: labels[index] ?? turn.speaker })),
  )
}

/** The speech pipeline of the recognition worker. One call at a time. */
export class Transcriber {
  readonly #recognizer: SherpaRecognizer
  readonly #corrections: Corrections
  readonly #wordCache = createWordCache()

  constructor(paths: ModelPaths, recognizer = createRecognizer(paths.asrDir)) {
    this.#recognizer = recognizer
    this.#corrections = loadCorrections(paths.correctionCsv)
  }

  /** A new meeting that began at `start`, with everything said given to one speaker. */
  async transcribeOnly(
    wavPath: string,
    request: NewMeetingRequest,
    start = new Date(),
  ): Promise<Meeting> {
    const { words, transcript } = await this.#recognise(wavPath, [], null)
    const meeting = buildMeeting(request, start, transcript)
    this.#wordCache.store(meeting.id, words)
    return { ...meeting, participantCount: request.participantCount }
  }

  /** The single-speaker transcript of a meeting that was saved with its audio only. */
  async transcribeExisting(wavPath: string, meetingId: string): Promise<TranscribedAudio> {
    const { words, transcript } = await this.#recognise(wavPath, [], null)
    this.#wordCache.store(meetingId, words)
    return transcript
  }

  /** Joins speaker turns to a meeting's words, which are recognised again only if forgotten. */
  async assign(
    meetingId: string,
    wavPath: string,
    turns: DiarSegment[],
    ceiling: number | null,
  ): Promise<DiarizationResult> {
    if (ceiling !== null && ceiling > MAX_PARTICIPANTS) {
      throw new Error(`assign: ceiling ${ceiling} exceeds MAX_PARTICIPANTS ${MAX_PARTICIPANTS}`)
    }
    const words = this.#wordCache.take(meetingId)
    return withSpeakers(
      words
        ? assignSpeakers(words, turns, this.#corrections, ceiling)
        : (await this.#recognise(wavPath, turns, ceiling)).transcript.segments,
    )
  }

  async #recognise(
    wavPath: string,
    turns: DiarSegment[],
    ceiling: number | null,
  ): Promise<{ words: WordTs[]; transcript: TranscribedAudio }> {
    const recognizer = this.#recognizer
    const corrections = this.#corrections
    const wav = openWav(wavPath)
    try {
      const { words } = await transcribeWithWords(recognizer, wav)
      const diarSegments = foldTurns(turns, ceiling)
      const segments =
        words.length > 0
          ? assignSpeakers(words, turns, corrections, ceiling)
          : await buildSegments({ wav, diarSegments, recognizer, corrections })
      const durationMin = wholeMinutes(wav.length / wav.sampleRate)
      return { words, transcript: { ...withSpeakers(segments), durationMin } }
    } finally {
      wav.close()
    }
  }
}
