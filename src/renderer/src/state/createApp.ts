/*
 * Wires one store to the modules that act on it, and gives back the store, a flat set of actions
 * and a `start`. Each module takes the shared `deps` plus the modules it builds on, so the order
 * of construction follows their dependencies. An action goes from the screen to its module, from
 * there to the store or to `kelo`, and the other modules learn of it by watching the store. The
 * listeners and other effects are set up by `start`, which joins what each part returns into one
 * teardown.
 */
import { kelo } from '../kelo.ts'
import { dropStrayClicks } from '../lib/browser/doubleClick.ts'
import { keepFocus } from '../lib/browser/focusKeeper.ts'
import { watchPresses } from '../lib/browser/presses.ts'
import { teardownOf } from '../lib/teardown.ts'
import { playback } from '../playback/playback.ts'
import { createAccount } from './account/account.ts'
import { createSession } from './account/session.ts'
import { createTemplates } from './account/templates.ts'
import { createVerifyCode } from './account/verifyCode.ts'
import { createAgentModels } from './agentModels.ts'
import { createAppStore } from './appStore.ts'
import { createAudioRules } from './audioRules.ts'
import { createDelegates } from './delegates.ts'
import { createFirstSteps } from './firstSteps/firstSteps.ts'
import { createImports } from './imports/imports.ts'
import { createDeferredTranscription } from './jobs/deferredTranscription.ts'
import { createJobs } from './jobs/jobs.ts'
import { createMeetingEdits } from './meetings/meetingEdits.ts'
import { createMeetingList } from './meetings/meetingList.ts'
import { createProjects } from './meetings/projects.ts'
import { createSummaries } from './meetings/summaries.ts'
import { createTranscriptEdits } from './meetings/transcriptEdits.ts'
import { createTranscripts } from './meetings/transcripts.ts'
import { createModels } from './models.ts'
import { createRecording } from './recording/recording.ts'
import { createStartup } from './startup.ts'
import { track } from './track.ts'
import { createUpdater } from './updater.ts'
import { createNavigation } from './window/navigation.ts'
import { createPanels } from './window/panels.ts'
import { createTheme } from './window/theme.ts'
import { leaveFieldAtUnload } from './window/unload.ts'

/**
 * Both types follow from what `createApp` returns, so an action added to a module reaches
 * `AppActions` through the spread below, with no list to keep up.
 */
export type AppCore = ReturnType<typeof createApp>
export type AppActions = AppCore['actions']

/** Builds the store and its modules. Nothing happens until `start`, which may be called again. */
export function createApp() {
  const store = createAppStore()
  // The store is new with each call, while `kelo`, `track` and `playback` are imported single
  // instances. Two apps in one page would have separate states and still share one player.
  const deps = { store, kelo, track }

  const session = createSession(deps)
  const account = createAccount({ ...deps, session })
  const { refreshAuth } = account.actions
  const verifyCode = createVerifyCode({ ...deps, account })
  const templates = createTemplates(deps)

  const navigation = createNavigation(deps)
  const panels = createPanels(deps)
  const theme = createTheme(deps)

  const startup = createStartup(deps)
  const list = createMeetingList(deps)
  const projects = createProjects(deps)
  const meetingEdits = createMeetingEdits({ ...deps, list, playback })
  const transcripts = createTranscripts({ ...deps, list })
  const transcriptEdits = createTranscriptEdits({ ...deps, list })
  const summaries = createSummaries({ ...deps, list, refreshAuth })

  const models = createModels(deps)
  const jobs = createJobs({ ...deps, list })
  const imports = createImports({ ...deps, list, jobs, models })
  const deferredTranscription = createDeferredTranscription({ ...deps, list, jobs, models })
  const defaults = projects.actions
  // `defaults` hands over the actions of the projects module itself, not a copy of their values.
  const recording = createRecording({ ...deps, list, jobs, models, playback, defaults })
  const audioRules = createAudioRules({ ...deps, playback })
  const updater = createUpdater(deps)
  const firstSteps = createFirstSteps({ ...deps, playback })
  const agentModels = createAgentModels(deps)

  // The spreads share one flat namespace, and of two actions with the same name the later one
  // silently wins. `list` is passed to other modules and adds no actions here.
  const actions = {
    track,
    ...session.actions,
    ...account.actions,
    ...verifyCode.actions,
    ...templates.actions,
    ...navigation.actions,
    ...panels.actions,
    ...theme.actions,
    ...startup.actions,
    ...projects.actions,
    ...meetingEdits.actions,
    ...transcripts.actions,
    ...transcriptEdits.actions,
    ...summaries.actions,
    ...models.actions,
    ...jobs.actions,
    ...imports.actions,
    ...deferredTranscription.actions,
    ...recording.actions,
    ...updater.actions,
    ...agentModels.actions,
    ...firstSteps.actions,
    ...createDelegates(deps),
  }

  // Arguments are evaluated from left to right, so this list is also the order of starting: the
  // session comes first, and the first steps come last, when the recorder, the navigation and the
  // audio rules are already running. A module that gains a `start` must be added here, or its
  // watchers are not registered.
  const start = () =>
    teardownOf(
      session.start(),
      account.start(),
      templates.start(),
      updater.start(),
      startup.start(),
      models.start(),
      jobs.start(),
      imports.start(),
      audioRules.start(),
      recording.start(),
      navigation.start(),
      theme.start(),
      leaveFieldAtUnload(),
      keepFocus(),
      watchPresses(),
      dropStrayClicks(),
      firstSteps.start(),
    )

  return { store, actions, start }
}
