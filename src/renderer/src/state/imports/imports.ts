/*
 * Gives incoming files one common route, `routeImportFile`, which sends text files to the note
 * dialogs and the others to the import dialog. Picked files go there at once, while dropped ones
 * and those from the system pass through `heldFiles` until `canRoute` holds. The watch set up by
 * `start` releases them when that turns true.
 */
import type { PickedFile } from '../../../../shared/api/index.ts'
import { logFailure } from '../../lib/errors/logFailure.ts'
import { teardownOf } from '../../lib/teardown.ts'
import type { State } from '../appStore.ts'
import type { Jobs } from '../jobs/jobs.ts'
import type { MeetingList } from '../meetings/meetingList.ts'
import type { Models } from '../models.ts'
import type { ModuleDeps } from '../moduleDeps.ts'
import { readImportExplainerSeen, storeImportExplainerSeen } from '../preferences.ts'
import { uncovered } from '../window/navigation.ts'
import { createMediaImport } from './mediaImport.ts'
import { createNoteImport } from './noteImport.ts'
import type { ImportPrefill } from './preflight.ts'

interface ImportsDeps extends ModuleDeps {
  list: MeetingList
  jobs: Jobs
  models: Pick<Models, 'requireModels'>
}

const isMdFile = (name: string) => /\.(md|txt)$/i.test(name)

/**
 * Splits on both kinds of separator, so `C:\a\b.mp3` gives `b.mp3`.
 */
const fileNameOf = (path: string) => path.split(/[\\/]/).at(-1) ?? path

/** Until then the models count as absent, and a medium would be turned away for nothing. */
const canRoute = (state: State) => state.localLoaded && state.modelsChecked

/** The ways by which a file comes in: the picker, a drop, the system, and a calendar event. */
export function createImports(deps: ImportsDeps) {
  const { store, kelo, jobs, models } = deps
  const notes = createNoteImport(deps)
  const media = createMediaImport(deps)
  const heldFiles: PickedFile[] = []

  // Picks the jobs that count towards the limit, so a failed import's card does not keep a new one
  // out.
  const requireCapacity = () => jobs.requireCapacity((job) => !job.source && job.phase !== 'error')

  function routeImportFile(file: PickedFile, prefill?: ImportPrefill): void {
    const target = { ...file, ...(prefill && { prefill }) }
    if (isMdFile(file.name)) notes.showNoteDialog(target)
    else if (models.requireModels()) store.set({ importDialog: target, importsAside: false })
  }

  function pickFile(prefill?: ImportPrefill): void {
    // An empty answer from the picker routes nothing.
    kelo
      .pickImportFile()
      .then((file) => file && routeImportFile(file, prefill), logFailure('pickImportFile'))
  }

  function routeHeldFiles(): void {
    if (!canRoute(store.get())) return
    // `splice(0)` empties the queue before the first file is routed, so a further call made
    // meanwhile cannot route a file twice. A file that finds no room is let go, not held again.
    for (const file of heldFiles.splice(0)) {
      if (requireCapacity()) routeImportFile(file)
    }
  }

  function handleDroppedFile(path: string, name: string): void {
    heldFiles.push({ path, name })
    routeHeldFiles()
  }

  const actions = {
    ...notes.actions,
    ...media.actions,
    handleDroppedFile,

    startImport(): void {
      if (!requireCapacity()) return
      store.set(uncovered)
      if (readImportExplainerSeen()) pickFile()
      else store.set({ importExplainerOpen: true })
    },

    attachFileToEvent(prefill: ImportPrefill): void {
      if (requireCapacity()) pickFile(prefill)
    },

    confirmImportExplainer(dontShowAgain: boolean): void {
      if (dontShowAgain) storeImportExplainerSeen()
      // A repeated confirmation stops here, so that one explainer opens one picker.
      if (!store.get().importExplainerOpen) return
      store.set({ importExplainerOpen: false })
      pickFile()
    },

    resumeImports: () => store.set({ importsAside: false }),

    dismissImportExplainer: () => store.set({ importExplainerOpen: false }),
  }

  return {
    actions,
    // Where `keloCapture` is absent, no listener for files from the dock is set up.
    start: () =>
      teardownOf(
        notes.start(),
        store.watch(canRoute, routeHeldFiles),
        window.keloCapture?.onOpenFileFromDock((path) => handleDroppedFile(path, fileNameOf(path))),
      ),
  }
}
