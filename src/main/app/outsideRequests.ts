import type { Shell } from '../shell/shell.ts'
import { requestOfLaunch } from './deepLinkArgv.ts'
import type { MainWindow } from './mainWindow.ts'

interface OutsideRequestDeps {
  shell: Pick<Shell, 'machine' | 'program' | 'lifecycle'>
  window: Pick<MainWindow, 'state' | 'focus' | 'push' | 'onceLoaded'>
}

/**
 * Links, files and meetings that the operating system or the tray ask for. What comes before the
 * page has loaded is held, and delivered kind by kind.
 */
export function createOutsideRequests({ shell, window }: OutsideRequestDeps) {
  const held = {
    /** Of the files opened before there is a window, only the last counts. */
    launchFile: undefined as string | undefined,
    links: 0,
    meetingIds: [] as string[],
    files: [] as string[],
  }

  /** A link carries nothing: whatever it says, it only brings the window forward. */
  function openLink(): void {
    if (window.state() === 'loaded') window.focus()
    else held.links += 1
  }

  function openMeeting(meetingId: string): void {
    if (window.state() === 'loaded') window.push('kelo:openMeeting', meetingId)
    else held.meetingIds.push(meetingId)
  }

  function openFileInRenderer(filePath: string): void {
    if (window.state() === 'loaded') window.push('kelo:openFileFromDock', filePath)
    else if (window.state() === 'loading') held.files.push(filePath)
    else held.launchFile = filePath
  }

  function handleArgv(launch = shell.program.launch): void {
    // macOS sends links and files as events, and only its own switches as arguments.
    if (shell.machine.platform === 'darwin') return
    const request = requestOfLaunch(launch, shell.program.isDevelopmentLaunch)
    if (request?.kind === 'link') openLink()
    if (request?.kind === 'file') openFileInRenderer(request.filePath)
  }

  function deliverHeld(): void {
    if (held.launchFile !== undefined) openFileInRenderer(held.launchFile)
    held.launchFile = undefined
    for (; held.links > 0; held.links -= 1) openLink()
    held.meetingIds.splice(0).forEach(openMeeting)
    held.files.splice(0).forEach(openFileInRenderer)
    // A page that has crashed loads again.
    window.onceLoaded(deliverHeld)
  }

  /** The window may have been closed to the tray. */
  function openFileInMain(filePath: string): void {
    window.focus()
    openFileInRenderer(filePath)
  }

  window.onceLoaded(deliverHeld)

  shell.lifecycle.onUrlOpened(openLink)
  shell.lifecycle.onFileOpened(openFileInMain)
  shell.lifecycle.onActivate(window.focus)
  shell.lifecycle.onSecondLaunch((launch) => {
    window.focus()
    handleArgv(launch)
  })

  return {
    handleArgv,
    openMeetingInMain(meetingId: string): void {
      window.focus()
      openMeeting(meetingId)
    },
    openFileInMain,
  }
}

export type OutsideRequests = ReturnType<typeof createOutsideRequests>
