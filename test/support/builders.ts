/*
 * Builds sample objects that are complete by default, so that a test names just the fields it is
 * about. Overrides are spread last and are shallow: a list or nested object given there replaces
 * the default one whole. The defaults fit together, as the segment names the default speaker and
 * the occurrence the default connection. Default ids are fixed, except for a campaign's, so a test
 * with two of a kind has to tell them apart itself.
 */
import type {
  AppSettings,
  Meeting,
  MeResponse,
  SearchHit,
  Segment,
  Speaker,
} from '@kelo/shared-types'
import type {
  AnnouncementContent,
  AnnouncementPublication,
  CalendarConnectionSummary,
  CalendarOccurrence,
} from '@kelo/validation'

export function aSpeaker(overrides: Partial<Speaker> = {}): Speaker {
  return { id: 's1', name: 'Спикер 1', color: '#C9A24B', ...overrides }
}

export function aSegment(overrides: Partial<Segment> = {}): Segment {
  return { id: 'g1', speakerId: 's1', tc: '00:00', text: 'Обсудим бюджет проекта.', ...overrides }
}

/** A transcribed recording with one turn. Its participants follow `speakers` unless given. */
export function aMeeting(overrides: Partial<Meeting> = {}): Meeting {
  // Settled before the object is built, because `participantIds` is derived from it: speakers `s1`
  // and `s2` give `['s1', 's2']`. The default segment names `s1` in any case, so a meeting without
  // that speaker needs segments of its own.
  const speakers = overrides.speakers ?? [aSpeaker()]
  return {
    id: 'm1',
    title: 'Планёрка',
    date: '2026-09-22',
    dateLabel: '22 сентября',
    group: 'Ранее',
    time: '10:00–10:30',
    durationMin: 30,
    source: 'Локальная запись',
    tags: [],
    participantIds: speakers.map((speaker) => speaker.id),
    speakers,
    segments: [aSegment()],
    decisions: [],
    notes: [],
    summaryGenerated: false,
    diarizationStatus: 'done',
    ...overrides,
  }
}

export function anAccount(overrides: Partial<MeResponse> = {}): MeResponse {
  return {
    email: 'anna@example.com',
    emailVerified: true,
    name: null,
    hasCloudConsent: false,
    pdnConsentOutdated: false,
    ...overrides,
  }
}

/** The settings of a returning guest who is past the setup and the first steps. */
export function someSettings(overrides: Partial<AppSettings> = {}): AppSettings {
  return {
    storageDir: '/meetings',
    archiveFile: '/profile/index.db',
    openAtLogin: false,
    onboardingDone: true,
    analyticsEnabled: true,
    cloudConsentAt: null,
    authSkipped: true,
    demoSeeded: false,
    demoOpened: false,
    agentAsked: false,
    checklistClosed: true,
    recordMarked: false,
    calendarMarked: false,
    firstStepsAutoShown: true,
    ...overrides,
  }
}

/** By default a card for everyone, without pictures or an action. */
export function aPublication(content: Partial<AnnouncementContent> = {}): AnnouncementPublication {
  // The argument reaches `content` alone. A caller that needs another campaign id, revision or
  // list of assets lays them over the result, as `publish` does. Giving `locales` with one
  // language drops the other.
  return {
    campaignId: crypto.randomUUID(),
    publishedRevision: 1,
    assets: [],
    content: {
      format: 'card',
      locales: {
        ru: { title: 'Что нового', body: 'Поиск по встречам стал быстрее.' },
        en: { title: 'What is new', body: 'Searching your meetings is faster now.' },
      },
      assetIds: [],
      audience: { kind: 'all' },
      startsAt: null,
      endsAt: null,
      priority: 50,
      action: null,
      ...content,
    },
  }
}

/** A found meeting with one fragment for each text, a second apart. */
export function aHit(id: string, texts: string[], overrides: Partial<SearchHit> = {}): SearchHit {
  // The time codes count from one, so three texts get 00:01, 00:02 and 00:03. Up to nine texts
  // keep this form.
  return {
    meetingId: id,
    title: `Встреча ${id}`,
    project: 'Альфа',
    date: '2026-05-12',
    score: 1,
    fragments: texts.map((text, at) => ({ tc: `00:0${at + 1}`, speakerName: 'Анна', text })),
    ...overrides,
  }
}

export function aConnection(
  overrides: Partial<CalendarConnectionSummary> = {},
): CalendarConnectionSummary {
  return {
    connectionId: 'c1',
    transport: 'ics',
    name: 'Работа',
    host: 'calendar.example.com',
    status: 'connected',
    lastSyncedAt: null,
    syncNote: null,
    createdAt: '2026-09-01T00:00:00.000Z',
    ...overrides,
  }
}

/** An event from `start` to `end`, which are local times unless they name a zone or are bare dates. */
export function anOccurrence(
  start: string,
  end: string,
  overrides: Partial<CalendarOccurrence> = {},
): CalendarOccurrence {
  // A bare date is read as midnight UTC, but a time without a zone is read in the machine's zone:
  // `2026-09-22T10:00` becomes 07:00Z at UTC+3. The missing `T` in `start` alone makes the event
  // an all-day one. A text that is no date throws a RangeError.
  return {
    connectionId: 'c1',
    eventId: 'e1',
    title: 'Планёрка',
    startUtc: new Date(start).toISOString(),
    endUtc: new Date(end).toISOString(),
    isAllDay: !start.includes('T'),
    attendeeCount: 0,
    status: 'confirmed',
    showAs: 'busy',
    attendees: [],
    ...overrides,
  }
}
