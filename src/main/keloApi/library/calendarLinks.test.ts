/*
 * Drives notes, imports and recordings through the facade to check how each gets tied to a
 * calendar event. A picked event gives a manual link and is checked up front, then again when the
 * link is written. Without one, the time interval looks for an overlap. Every test starts a facade
 * of its own, so links made in one cannot take events in another.
 */
import { expect, test } from 'vitest'
import { anEvent, cacheHolding } from '../../../../test/support/facade/cachedEvents.ts'
import { testFacade } from '../../../../test/support/facade/testFacade.ts'
import { MINUTE_MS } from '../../../shared/time.ts'

const TEN = Date.UTC(2026, 2, 10, 10)
const SYNC = anEvent('sync', TEN, 30)
/**
 * SYNC runs 10:00–10:30 and REVIEW 10:20–11:20, so between 10:20 and 10:30 both are candidates.
 */
const REVIEW = anEvent('review', TEN + 20 * MINUTE_MS, 60)
const events = [SYNC, REVIEW]

const pick = (eventId: string) => ({ linkEventRef: { connectionId: 'work', eventId } })
const at = (minute: number, durationMin: number) => ({
  startedAtMs: TEN + minute * MINUTE_MS,
  durationMin,
})

test('a timed note takes the event that it overlaps, unless that one is taken', async () => {
  const { api, aNote } = testFacade({ events })
  const linkOf = async (fields: object) =>
    (await api.addNote({ ...aNote(), ...fields })).calendarEventId

  expect(await linkOf({ date: '2026-03-10' })).toBeUndefined()
  // 9:30–10:00 ends just as SYNC starts, and touching is not overlapping.
  expect(await linkOf(at(-30, 30))).toBeUndefined()
  expect(await linkOf({ ...at(0, 45), undated: true })).toBeUndefined()

  // 9:30–10:15 shares 15 minutes with SYNC and ends before REVIEW. The note keeps its own 45
  // minutes, not the event's 30.
  const linked = await api.addNote({ ...aNote(), ...at(-30, 45) })
  expect(linked).toMatchObject({
    calendarEventId: 'sync',
    calendarConnectionId: 'work',
    calendarEventTitle: SYNC.title,
    plannedStartUtc: SYNC.startUtc,
    plannedEndUtc: SYNC.endUtc,
    durationMin: 45,
  })
  expect(linked.calendarLinkManual).toBeFalsy()
  // 10:00–10:45 shares 30 minutes with SYNC and 25 with REVIEW. SYNC is the better match but
  // taken, and REVIEW is not offered instead.
  expect(await linkOf(at(0, 45))).toBeUndefined()
})

test('an import is matched over its own length, and a picked event wins over a match', async () => {
  const { api, anImport } = testFacade({ events })
  const importAt = (startedAtMs: number, fields = {}) =>
    api.importMedia(anImport({ transcribe: false, startedAtMs, ...fields }))

  expect(await importAt(TEN, pick('review'))).toMatchObject({
    calendarEventId: 'review',
    calendarLinkManual: true,
    startedAtUtc: SYNC.startUtc,
  })
  // The sample lasts eleven seconds, though it is listed as a minute.
  expect((await importAt(TEN - 8000)).calendarEventId).toBeUndefined()
  expect((await importAt(TEN, { undated: true })).calendarEventId).toBeUndefined()
  // From 9:59:57, eight of the eleven seconds fall into SYNC. From eight seconds before ten only
  // three did, which was too few, whereas a full minute would have shared 52.
  expect((await importAt(TEN - 3000)).calendarEventId).toBe('sync')
})

test('a picked event that is missing or taken is refused before the file is touched', async () => {
  const { api, aNote, anImport, scratch } = testFacade({ events })
  await api.addNote({ ...aNote(), ...pick('sync') })

  for (const operation of [api.addNote, api.importMedia]) {
    // The path leads to no file, so an operation that read it before checking the event would fail
    // with another error.
    const request = anImport({ path: scratch('absent.md') })
    await expect(operation({ ...request, ...pick('gone') })).rejects.toThrow(
      'calendar_event_missing',
    )
    await expect(operation({ ...request, ...pick('sync') })).rejects.toThrow('calendar_event_taken')
  }
  expect(await api.listMeetings()).toHaveLength(1)
})

test('an import whose event is taken meanwhile is undone', async () => {
  const { api, aNote, anImport, workers, tempFiles } = testFacade({ events })
  // Holds the import in recognition, after its event was found free, so that the note can take the
  // event first.
  const release = workers.hold('asrWorker')
  workers.hold('diarWorker')

  const imported = api.importMedia(anImport(pick('sync')))
  await api.addNote({ ...aNote(), ...pick('sync') })
  release()

  await expect(imported).rejects.toThrow('calendar_event_taken')
  // Only the note is left: the import had already been stored when its link was refused, and was
  // deleted again.
  expect(await api.listMeetings()).toMatchObject([{ kind: 'note', calendarEventId: 'sync' }])
  expect(tempFiles()).toEqual([])
})

test('a lookup that fails costs a recording only its link', async () => {
  const findOverlapInInterval = () => {
    throw new Error('no such table')
  }
  const { api, aStop } = testFacade({
    deps: { openEventCache: (db) => ({ ...cacheHolding([], db), findOverlapInInterval }) },
  })

  // The throwing lookup replaces the cache's own, and the recording must still be saved with its
  // audio.
  expect(await api.saveRecordingAudioOnly(aStop())).toMatchObject({ hasAudio: true })
})
