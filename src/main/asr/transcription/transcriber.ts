import type { Meeting } from '@kelo/shared-types'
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
import { type Corrections, loadCorrections } from '../speakers/corrections.ts'
import { assignSpeakers, withSpeakers } from '../speakers/segments.ts'
import { foldToCeiling } from '../speakers/speakerLabels.ts'
import { renumberByFirstAppearance, sortByStart } from '../speakers/turns.ts'
import { openWav } from '../wav.ts'
import { transcribeWithWords } from './decode.ts'
import { createRecognizer, type SherpaRecognizer } from './recognizer.ts'
import { buildSegments } from './segments.ts'

/** Where there are no words to count, each turn counts as one. */
function foldTurns(diarSegments: DiarSegment[], ceiling: number | null): DiarSegment[] {
  const turns = sortByStart(diarSegments)
  const slots = turns.map((turn) => turn.speaker)
  const labels = foldToCeiling(slots, ceiling)
  return renumberByFirstAppearance(
    turns.map((turn, index) => ({ ...turn, speaker: labels[index] ?? turn.speaker })),
  )
}

/** A transcript with the words that its speakers can be told apart by later. */
interface Recognition {
  transcript: TranscribedAudio
  /** Absent if the model heard something but gave no times. */
  words?: WordTs[] | undefined
}

/** The speech pipeline of the recognition worker. One call at a time. */
export class Transcriber {
  readonly #recognizer: SherpaRecognizer
  readonly #corrections: Corrections

  constructor(paths: ModelPaths, recognizer = createRecognizer(paths.asrDir)) {
    this.#recognizer = recognizer
    this.#corrections = loadCorrections(paths.correctionCsv)
  }

  /** A new meeting that began at `start`, with everything said given to one speaker. */
  async transcribeOnly(
    wavPath: string,
    request: NewMeetingRequest,
    start = new Date(),
  ): Promise<{ meeting: Meeting } & Pick<Recognition, 'words'>> {
    const { words, transcript } = await this.transcribeExisting(wavPath)
    const { participantCount } = request
    return { meeting: { ...buildMeeting(request, start, transcript), participantCount }, words }
  }

  /** The single-speaker transcript of a meeting that was saved with its audio only. */
  transcribeExisting(wavPath: string): Promise<Recognition> {
    return this.#recognise(wavPath, [], null)
  }

  /** Recognises a meeting whose words are no longer known, and gives them to its speakers. */
  async assign(
    wavPath: string,
    turns: DiarSegment[],
    ceiling: number | null,
  ): Promise<DiarizationResult> {
    if (ceiling !== null && ceiling > MAX_PARTICIPANTS) {
      throw new Error(`assign: ceiling ${ceiling} exceeds MAX_PARTICIPANTS ${MAX_PARTICIPANTS}`)
    }
    const { segments, speakers } = (await this.#recognise(wavPath, turns, ceiling)).transcript
    return { segments, speakers }
  }

  async #recognise(
    wavPath: string,
    turns: DiarSegment[],
    ceiling: number | null,
  ): Promise<Recognition> {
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
      const isTimed = words.length > 0 || segments.length === 0
      return {
        transcript: { ...withSpeakers(segments), durationMin },
        words: isTimed ? words : undefined,
      }
    } finally {
      wav.close()
    }
  }
}
