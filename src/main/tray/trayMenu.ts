/*
 * Turns the recording status, the chosen options and the lists of projects and meetings into a
 * plain description of the tray menu. The status is first reduced to a shape, which decides both
 * the status line and the recording controls. Nothing is remembered between calls, so a changed
 * status or option shows only once the menu is built again. Clicks leave through the commands
 * object that the caller passes in.
 */
import { cutText, MAX_PARTICIPANTS, type RecordingStatus } from '@kelo/validation'
import { twoDigits } from '../../shared/time.ts'
import type { TrayRecordingOptions } from '../../shared/trayStart.ts'
import type { TrayMenuItem } from '../shell/systemTray.ts'
import type { TextKey, Translator } from '../texts/translator.ts'

/**
 * Includes the ellipsis: a title of 40 stays whole, while one of 41 is cut to at most 39 and gets
 * "…".
 */
const MAX_TITLE_LENGTH = 40
/**
 * The builder does not apply this limit; it lists every meeting it is given, so the list has to be
 * cut beforehand.
 */
export const MAX_RECENT_MEETINGS = 5
/**
 * The same object stands at several places in one menu and in every menu built, so it must not be
 * changed in place.
 */
const SEPARATOR: TrayMenuItem = { kind: 'separator' }
/**
 * Null, the automatic choice, comes first, then 1 up to and including the maximum: a maximum of 3
 * would give null, 1, 2, 3.
 */
const PARTICIPANT_CHOICES = [null, ...Array.from({ length: MAX_PARTICIPANTS }, (_, i) => i + 1)]

type T = Translator['t']
/** Null before the page's first report. */
type TrayStatus = Pick<RecordingStatus, 'phase' | 'elapsedSec'> | null

/** Decides which recording controls the menu offers. */
export type MenuShape = 'idle' | 'recording' | 'paused'

export interface TrayMenuContent {
  status: TrayStatus
  options: TrayRecordingOptions
  projects: string[]
  /** Newest first. */
  meetings: { id: string; title: string }[]
}

export interface TrayCommands {
  start(): void
  cancel(): void
  pause(): void
  resume(): void
  stop(): void
  pickProject(project: string): void
  pickParticipantCount(count: number | null): void
  openMeeting(meetingId: string): void
  openWindow(): void
  importFile(): void
  quit(): void
}

/** After Stop nothing is being captured any more, so the tray already looks idle. */
export function menuShapeOf(status: TrayStatus): MenuShape {
  // A null status matches neither phase and so falls through to 'idle', as does any phase not
  // named here.
  return status?.phase === 'recording' || status?.phase === 'paused' ? status.phase : 'idle'
}

function formatElapsed(totalSeconds: number): string {
  // Rounding down first keeps fractions out of the parts; a negative time shows as zero.
  const seconds = Math.max(0, Math.floor(totalSeconds))
  // 3725 seconds give 1.03, 2.08 and 5, which round down to 1 hour, 2 minutes and 5 seconds. Hours
  // have no remainder taken, so a recording longer than a day goes on counting past 24.
  return [seconds / 3600, (seconds / 60) % 60, seconds % 60]
    .map((part) => twoDigits(Math.floor(part)))
    .join(':')
}

/** The menu's first line and the icon's tooltip. */
export function statusLineFor(status: TrayStatus, t: T): string {
  // A null status already has the idle shape; testing it separately lets the compiler accept
  // `status.elapsedSec` below.
  if (!status || menuShapeOf(status) === 'idle') return t('trayStatusIdle')
  return t('trayStatusRecording', { time: formatElapsed(status.elapsedSec) })
}

/** A native menu neither wraps nor shortens a long line. */
function truncateTitle(title: string): string {
  return title.length > MAX_TITLE_LENGTH ? `${cutText(title, MAX_TITLE_LENGTH - 1)}…` : title
}

export function buildTrayMenuSpec(
  { status, options, projects, meetings }: TrayMenuContent,
  commands: TrayCommands,
  t: T,
): TrayMenuItem[] {
  const command = (key: TextKey, run: () => void): TrayMenuItem => ({
    kind: 'command',
    label: t(key),
    run,
  })
  const countLabel = (count: number | null) => (count === null ? t('trayAuto') : String(count))

  function recordingControls(shape: MenuShape): TrayMenuItem[] {
    if (shape === 'idle') return [command('trayStartRecording', commands.start)]
    return [
      command('trayCancelRecording', commands.cancel),
      shape === 'paused'
        ? command('trayResumeRecording', commands.resume)
        : command('trayPauseRecording', commands.pause),
      command('trayStopRecording', commands.stop),
    ]
  }

  function recentMeetings(): TrayMenuItem[] {
    if (meetings.length === 0) return [{ kind: 'text', label: t('trayNoRecentMeetings') }]
    return meetings.map(({ id, title }) => ({
      kind: 'command',
      label: truncateTitle(title),
      // Bound to the id, so two meetings with the same title still open separately.
      run: () => commands.openMeeting(id),
    }))
  }

  return [
    { kind: 'text', label: statusLineFor(status, t) },
    SEPARATOR,
    ...recordingControls(menuShapeOf(status)),
    {
      kind: 'submenu',
      label: t('trayProjectLabel', { name: options.project }),
      items: projects.map((project) => ({
        kind: 'choice',
        label: project,
        selected: project === options.project,
        // Choices are marked by equal name. If the current project is not in the list, none is
        // marked, though the submenu's label still names it.
        run: () => commands.pickProject(project),
      })),
    },
    {
      kind: 'submenu',
      label: t('trayParticipantsLabel', { count: countLabel(options.participantCount) }),
      items: PARTICIPANT_CHOICES.map((count) => ({
        kind: 'choice',
        label: countLabel(count),
        selected: count === options.participantCount,
        // Null is passed on as it is, so picking the automatic entry clears a fixed number.
        run: () => commands.pickParticipantCount(count),
      })),
    },
    SEPARATOR,
    { kind: 'submenu', label: t('trayRecentMeetings'), items: recentMeetings() },
    SEPARATOR,
    command('trayOpenKelo', commands.openWindow),
    command('trayImportFile', commands.importFile),
    command('trayQuit', commands.quit),
  ]
}
