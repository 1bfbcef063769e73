/*
 * Sends a confirmed text file off as a note and lets the user go on with the next.
 * `noteImportDialog` in the store holds the file being asked about, and `noteDialogQueue` those
 * behind it. A file whose calendar event is refused goes back through `showNoteDialog` with its
 * options, while other failures become error cards. `start` has to run for the queue to be emptied
 * when the session changes.
 */
import type { AddNoteRequest } from '@kelo/validation'
import { eventLinkFailure } from '../../lib/errors/eventLinkFailure.ts'
import { addNoteFailureText } from '../../lib/errors/fixedFailure.ts'
import { logFailure } from '../../lib/errors/logFailure.ts'
import { sameAccount } from '../account/epoch.ts'
import type { Jobs } from '../jobs/jobs.ts'
import { fileErrorCard } from '../jobs/slots.ts'
import type { MeetingList } from '../meetings/meetingList.ts'
import type { ModuleDeps } from '../moduleDeps.ts'
import { inView, meetingScreen } from '../window/navigation.ts'
import type { ConfirmNoteImportOpts, NotePreflight } from './preflight.ts'

interface NoteImportDeps extends ModuleDeps {
  list: Pick<MeetingList, 'prependMeeting'>
  jobs: Pick<Jobs, 'add'>
}

function requestFor(path: string, opts: ConfirmNoteImportOpts): AddNoteRequest {
  const { title, project, date, startedAtMs, undated, durationMin, linkEventRef } = opts
  // The two go together or not at all. The comparison with undefined keeps a start of 0, which a
  // truth test would lose.
  const isTimed = startedAtMs !== undefined && durationMin !== undefined
  return {
    path,
    title,
    project,
    date,
    ...(isTimed && { startedAtMs, durationMin }),
    ...(undated && { undated }),
    ...(linkEventRef && { linkEventRef }),
  }
}

/** Text files become notes. Their dialogs show one at a time, in the order of arrival. */
export function createNoteImport({ store, kelo, track, list, jobs }: NoteImportDeps) {
  let noteDialogQueue: NotePreflight[] = []

  function showNoteDialog(file: NotePreflight): void {
    const { noteImportDialog } = store.get()
    if (noteImportDialog) noteDialogQueue.push(file)
    store.set({ noteImportDialog: noteImportDialog ?? file, importsAside: false })
  }

  function nextNoteDialog(): void {
    store.set({ noteImportDialog: noteDialogQueue.shift() ?? null })
  }

  async function addNote(file: NotePreflight, opts: ConfirmNoteImportOpts): Promise<void> {
    // Taken before the request, so that the answer is compared with the account that sent it.
    const isSameAccount = sameAccount(store)
    try {
      const note = await kelo.addNote(requestFor(file.path, opts))
      if (!isSameAccount()) return
      track('meeting_imported', { kind: 'note' })
      list.prependMeeting(note)
      // The question about the next document stays.
      const { importsAside } = store.get()
      store.set(inView({ ...meetingScreen(note.id, 'transcript'), importsAside }))
    } catch (error) {
      logFailure('addNote')(error)
      if (!isSameAccount()) return
      const retryReason = opts.linkEventRef && eventLinkFailure(error)
      // While another dialog is open, the returned file takes the last place in the queue.
      if (retryReason) showNoteDialog({ ...file, retry: opts, retryReason })
      else jobs.add(fileErrorCard(file.name, () => addNoteFailureText(error)))
    }
  }

  return {
    showNoteDialog,

    actions: {
      cancelNoteImport: nextNoteDialog,

      confirmNoteImport(opts: ConfirmNoteImportOpts): void {
        const file = store.get().noteImportDialog
        if (!file) return
        // Moves on before the request is sent, so the next file can be confirmed while this one is
        // under way.
        nextNoteDialog()
        void addNote(file, opts)
      },
    },

    start: () =>
      store.watch(
        (state) => state.sessionEpoch,
        () => {
          noteDialogQueue = []
        },
      ),
  }
}
