import path from 'node:path'
import { setImmediate as nextTurn } from 'node:timers/promises'
import type { Meeting } from '@kelo/shared-types'
import type { FolderMove } from '../../main/store/tables/folders.ts'
import { projectOf } from '../../shared/meetings/projects.ts'
import { moveFolder, withoutPaths } from './disk.ts'
import type { StoreParts } from './storeParts.ts'

export type Moves = ReturnType<typeof createMoves>

/** A meeting changes its project at once. Its folder follows, or else stays in use where it is. */
export function createMoves({ db, layout, writes, audio, projectFolders }: StoreParts) {
  /** The meetings whose recording a worker is about to open by its path. */
  const held = new Map<string, { holders: number; moveWaits: boolean }>()

  async function carryOut(move: FolderMove, meeting: Meeting): Promise<void> {
    const from = layout.meetingDir(meeting)
    const to = path.join(layout.baseDir(), move.folder)
    if (from === to) return db.folders.finishMove(move)
    if (layout.isUsedByAnother(from, meeting.id)) {
      throw new Error('The folder also holds the files of another meeting')
    }
    await moveFolder(from, to, () => db.folders.finishMove(move))
    projectFolders.leave(from)
  }

  async function carryOutPlannedMoves(meeting: Meeting): Promise<void> {
    const { id } = meeting
    for (let move = db.folders.nextMove(id); move; move = db.folders.nextMove(id)) {
      const hold = held.get(id)
      if (hold) {
        hold.moveWaits = true
        return
      }
      try {
        await carryOut(move, meeting)
      } catch (error) {
        logFailure(meeting, error)
        // Files that did arrive, with only the index left to tell, must stay on record.
        if (layout.meetingDir(meeting) === path.join(layout.baseDir(), move.folder)) return
        // By the next start there may be room again, or nobody has the recording open.
        if (!db.folders.hasLaterMove(move)) return
        db.folders.abandonMove(move)
        projectFolders.leave(path.join(layout.baseDir(), move.folder))
      }
    }
  }

  async function moveInTurn(id: string): Promise<void> {
    // Reading hundreds of transcripts in one go would hold up everything else.
    await nextTurn()
    const meeting = db.get(id)
    if (meeting) enqueueMove(meeting)
  }

  function enqueueMove(meeting: Meeting, oldProject = projectOf(meeting)): void {
    const task = async () => {
      // Otherwise the moves stay on record, for a later start that finds the files.
      if (writes.isFolderInSight(meeting.id)) await carryOutPlannedMoves(meeting)
      void writes.enqueueIndexWrite(oldProject)
      void writes.enqueueIndexWrite(projectOf(meeting))
    }
    writes.enqueueMeetingWrite(meeting, task).catch((error) => logFailure(meeting, error))
  }

  /** No move of the meeting's folder begins until the returned function is called. */
  function holdFolder(id: string): () => void {
    const hold = held.get(id) ?? { holders: 0, moveWaits: false }
    held.set(id, hold)
    hold.holders += 1
    return () => {
      hold.holders -= 1
      if (hold.holders > 0) return
      held.delete(id)
      const meeting = hold.moveWaits && db.get(id)
      if (meeting) enqueueMove(meeting)
    }
  }

  function commitProject(meetingId: string, project: string): Meeting {
    return db.transact(() => {
      db.dueWrites.addProject(db.meetingMeta(meetingId)?.project ?? project)
      layout.pinFolder(meetingId)
      const meeting = db.setProject(meetingId, project)
      db.dueWrites.addMeeting(meetingId)
      db.dueWrites.addProject(project)
      return meeting
    })
  }

  return {
    holdFolder,

    /** Paths into the meeting's folder stay good for as long as `work` lasts. */
    async withFolderInPlace<T>(id: string, work: () => Promise<T>): Promise<T> {
      const release = holdFolder(id)
      try {
        if (db.folders.nextMove(id)) await writes.meetingQueue.idle(id)
        return await work()
      } finally {
        release()
      }
    },

    setProject(meetingId: string, project: string): Meeting {
      const oldProject = db.meetingMeta(meetingId)?.project
      const meeting = commitProject(meetingId, project)
      enqueueMove(meeting, oldProject)
      return audio.withAudio(meeting)
    },

    /** Renames the project and all its meetings in one commit, and waits for their folders. */
    async moveProject(oldName: string, newName: string, onRenamed: () => void): Promise<void> {
      const moved = db.transact(() => {
        const members = db.meetingIdsOf(oldName)
        members.forEach(layout.pinFolder)
        db.renameProject(oldName, newName)
        for (const id of members) db.dueWrites.addMeeting(id)
        projectFolders.planVacating(oldName)
        db.dueWrites.addProject(newName)
        return members
      })
      onRenamed()
      for (const id of moved) await moveInTurn(id)
      await Promise.all(moved.map((id) => writes.meetingQueue.idle(id)))
    },

    /** Finishes what earlier runs left undone. */
    settleInterruptedMoves(): void {
      for (const id of db.folders.movingMeetingIds()) {
        // The write that is queued before the move may bring the files into sight.
        if (writes.isFolderInSight(id) || writes.isWriteQueued(id)) enqueueMove(db.require(id))
      }
    },
  }
}

function logFailure(meeting: Meeting, error: unknown): void {
  console.error(`Kelo store: failed to move meeting ${meeting.id}`, withoutPaths(error))
}
