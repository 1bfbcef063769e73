/*
 * Keeps the tray icon, its status line and its menu in step with reports from the page, picks in
 * the menu and changes of language and theme. `status` holds the last report and `options` the
 * choices that the next start would use; commands and rebuilds share both. The status line and the
 * image change at once, whereas a menu waits for two lists, so a rebuild that has been overtaken
 * is dropped.
 */
import type { RecordingStatus } from '@kelo/validation'
import type { KeloApi } from '../../shared/api/index.ts'
import { createGeneration } from '../../shared/generation.ts'
import { DEFAULT_PROJECT_NAME } from '../../shared/meetings/projects.ts'
import type { TrayRecordingOptions } from '../../shared/trayStart.ts'
import type { Machine } from '../shell/desktop.ts'
import type { SystemTray } from '../shell/systemTray.ts'
import type { MeetingTitle } from '../store/tables/meetingReads.ts'
import type { Translator } from '../texts/translator.ts'
import { createTrayActions, type TrayActionDeps } from './trayActions.ts'
import { trayImageFor } from './trayImage.ts'
import {
  buildTrayMenuSpec,
  MAX_RECENT_MEETINGS,
  menuShapeOf,
  statusLineFor,
  type TrayCommands,
} from './trayMenu.ts'

export interface TrayDeps extends TrayActionDeps {
  systemTray: SystemTray
  api: Pick<KeloApi, 'listProjects' | 'pickImportFile'>
  newestTitles(count: number): Promise<MeetingTitle[]>
  machine: Pick<Machine, 'platform' | 'hasDarkTaskbar' | 'onThemeChanged'>
  translator: Pick<Translator, 't' | 'onLocaleChanged'>
  openMeetingInMain(meetingId: string): void
  quit(): void
}

/** The menu is still worth having when one of its lists cannot be read. */
function withoutList(what: string) {
  // Returns a handler for `catch`. Its empty list lets the `Promise.all` of a rebuild resolve all
  // the same.
  return (error: unknown) => {
    console.error(`Kelo: tray failed to load ${what}`, error)
    return []
  }
}

/** The icon and its menu. They know of a recording only what the page reports. */
export function createTray(deps: TrayDeps) {
  const { api, machine, translator, window } = deps
  const actions = createTrayActions(deps)
  const rebuilds = createGeneration()
  const icon = deps.systemTray.create(trayImageFor('idle', machine))
  let status: RecordingStatus | null = null
  let options: TrayRecordingOptions = { project: DEFAULT_PROJECT_NAME, participantCount: null }

  // The default project comes first and is there even when the read fails; the set drops it where
  // the list names it again.
  const listProjects = async () => [
    ...new Set([
      DEFAULT_PROJECT_NAME,
      ...(await api.listProjects().catch(withoutList('projects'))),
    ]),
  ]

  /** The menu may have been open while the project was renamed or deleted. */
  const existing = async (project: string) =>
    (await listProjects()).includes(project) ? project : DEFAULT_PROJECT_NAME

  // These commands serve each menu that is built and read `options` at the click, so they act on
  // the current choices, not on those at build time.
  const commands: TrayCommands = {
    async start() {
      const project = await existing(options.project)
      void actions.startRecordingFromTray({ ...options, project })
    },
    cancel: actions.cancelFromTray,
    pause: () => window.sendRecordingCommand('pause'),
    resume: () => window.sendRecordingCommand('resume'),
    stop: () => window.sendRecordingCommand('stop'),
    async pickProject(picked) {
      const project = await existing(picked)
      options = { ...options, project }
      // The window gets the checked name, not the picked one: a deleted `Ops` is pushed as the
      // default project.
      window.push('kelo:trayUpdateProject', project)
      void rebuildTrayMenu()
    },
    pickParticipantCount(participantCount) {
      options = { ...options, participantCount }
      window.push('kelo:trayUpdateParticipantCount', participantCount)
      void rebuildTrayMenu()
    },
    openMeeting: deps.openMeetingInMain,
    openWindow: window.focus,
    importFile: actions.importFileFromTray,
    quit: deps.quit,
  }

  function showImage(): void {
    icon.setImage(trayImageFor(menuShapeOf(status), machine))
  }

  function showStatusLine(): void {
    const line = statusLineFor(status, translator.t)
    icon.setTooltip(line)
    icon.relabelFirstItem(line)
  }

  async function rebuildTrayMenu(): Promise<void> {
    // Taken before the reads, so that a later call makes this one stale while it waits.
    const isCurrent = rebuilds.next()
    const [meetings, projects] = await Promise.all([
      deps.newestTitles(MAX_RECENT_MEETINGS).catch(withoutList('recent meetings')),
      listProjects(),
    ])
    if (!isCurrent()) return

    // Only the menu falls back to the default here. `options` keeps its name, so after a failed
    // read the next rebuild can show it again.
    const project = projects.find((name) => name === options.project) ?? DEFAULT_PROJECT_NAME
    const content = { status, options: { ...options, project }, projects, meetings }
    icon.setMenu(buildTrayMenuSpec(content, commands, translator.t))
  }

  /** Runs every second of a recording, so a mere tick reads no list and builds no menu. */
  function onRecordingStatusChanged(next: RecordingStatus): void {
    // Must be read before `status` is overwritten, or no change would be seen below.
    const previous = status
    status = next
    const isActive = menuShapeOf(next) !== 'idle'
    const shapeChanged = menuShapeOf(next) !== menuShapeOf(previous)
    const optionsChanged =
      next.project !== previous?.project || next.participantCount !== previous?.participantCount

    // An absent value leaves the tray's own; null, the automatic count, replaces it.
    const { project = options.project, participantCount = options.participantCount } = next
    // In the idle shape a reported count is ignored: the change into that shape clears the count,
    // and later idle reports keep one picked in the menu since.
    if (isActive) options = { project, participantCount }
    // A count holds for one recording.
    else options = { project, participantCount: shapeChanged ? null : options.participantCount }

    showStatusLine()
    if (shapeChanged) showImage()
    if (shapeChanged || optionsChanged) void rebuildTrayMenu()
  }

  function refresh(): Promise<void> {
    showStatusLine()
    return rebuildTrayMenu()
  }

  // Opening the menu rebuilds it, since projects and meetings can change without a status report.
  icon.onMenuWanted(refresh)
  icon.onActivated(window.focus)
  translator.onLocaleChanged(refresh)
  machine.onThemeChanged(showImage)
  void refresh()

  return { onRecordingStatusChanged }
}
