/*
 * Builds draft meetings with fixed text from the length of a recording and its number of
 * participants. The only state is a counter for the ids, so one instance should serve a whole
 * store.
 */
import type { Meeting } from '@kelo/shared-types'
import type { TranscribeRequest } from '@kelo/validation'
import { PALETTE } from '../../shared/meetings/palette.ts'

export type DraftRequest = Pick<TranscribeRequest, 'project' | 'elapsedSec'> &
  Partial<Pick<TranscribeRequest, 'participantCount' | 'notes'>>

/** Turns any recording into the same two turns, without listening to it. */
export class MockTranscriber {
  /**
   * The first draft becomes `m101`, well clear of the low numbers of the seeded meetings.
   */
  #lastNumber = 100

  buildDraft({ project, elapsedSec, participantCount, notes = [] }: DraftRequest): Meeting {
    // One color stands for one speaker, so this sets the number of speakers too. A missing count
    // gives 2, a count of 0 gives 1, and a count beyond the palette is cut to its length. With a
    // single speaker, both segments below go to `s1`.
    const colors = PALETTE.slice(0, Math.max(1, participantCount ?? 2))
    this.#lastNumber += 1
    return {
      id: `m${this.#lastNumber}`,
      title: 'Новая встреча',
      // The day of the newest sample, and a time that sorts after all of theirs.
      date: '2026-06-10',
      dateLabel: '10 июня',
      group: 'Сегодня',
      time: 'только что',
      durationMin: Math.max(1, Math.round(elapsedSec / 60) || 1),
      source: 'Локальная запись',
      project,
      tags: ['черновик'],
      participantIds: colors.map((_, index) => `p${index + 1}`),
      speakers: colors.map((color, index) => ({
        id: `s${index + 1}`,
        name: `Спикер ${index + 1}`,
        color,
      })),
      segments: [
        {
          id: 'g1',
          speakerId: 's1',
          tc: '00:08',
          text: 'Это локально расшифрованная запись - задайте имена спикеров и вычитайте текст.',
        },
        {
          id: 'g2',
          speakerId: colors.length > 1 ? 's2' : 's1',
          tc: '00:21',
          text: 'Аудио осталось на устройстве, в облако ничего не ушло.',
          ai: true,
        },
      ],
      decisions: [],
      notes: structuredClone(notes),
      summaryGenerated: false,
      diarizationStatus: 'done',
    }
  }
}
