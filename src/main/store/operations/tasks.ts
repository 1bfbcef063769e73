/*
 * Reads tasks in row order as the shared `Task` type and flips one of them, after which the list
 * is read anew.
 */
import type { Task } from '@kelo/shared-types'
import type { Tables } from '../tables/tables.ts'

export function taskOperations({ db }: Tables) {
  const listRows = db.prepare<[], Omit<Task, 'done'> & { done: number }>(
    `SELECT id, meeting_id AS meetingId, text, assignee_id AS assigneeId, due, done
     FROM tasks ORDER BY rowid`,
  )
  // The comparison yields 0 or 1, so 1 becomes 0 and 0 becomes 1.
  const flipDone = db.prepare('UPDATE tasks SET done = (done <> 1) WHERE id = ?')

  function listTasks(): Task[] {
    return listRows.all().map((row) => ({ ...row, done: row.done === 1 }))
  }

  return {
    listTasks,

    toggleTask(id: string): Task[] {
      flipDone.run(id)
      return listTasks()
    },
  }
}
