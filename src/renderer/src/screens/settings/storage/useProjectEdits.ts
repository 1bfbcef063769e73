/*
 * Wraps the project actions so that each edit ends in an error code or null. `run` turns that into
 * shared busy and error state and a yes or no for the caller, and does not itself show or log
 * anything.
 */
import { useState } from 'react'
import { logFailure } from '../../../lib/errors/logFailure.ts'
import { projectRefusal } from '../../../state/meetings/projects.ts'
import { useAppActions } from '../../../state/useApp.ts'

type ProjectError = 'exists' | 'createFailed' | 'renameFailed' | 'deleteFailed'

/** The edits share one error line. Each answers whether it succeeded. */
export function useProjectEdits() {
  const { addProject, renameProject, deleteProject } = useAppActions()
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState<ProjectError | null>(null)

  // Receives an edit that has already started. It has no catch: a rejected promise would skip the
  // lines after the await and leave `busy` on, so edits should resolve with a code.
  async function run(edit: Promise<ProjectError | null>): Promise<boolean> {
    setBusy(true)
    setError(null)
    const failure = await edit
    setBusy(false)
    setError(failure)
    return failure === null
  }

  async function create(name: string) {
    const refusal = await addProject(name)
    // Only 'failed' is renamed; null and the other refusals pass through.
    return refusal === 'failed' ? 'createFailed' : refusal
  }

  async function rename(oldName: string, newName: string) {
    try {
      await renameProject(oldName, newName)
      return null
    } catch (failure) {
      logFailure('renameProject')(failure)
      // A taken name gets its own message; other refusals are reported as a failed rename.
      return projectRefusal(failure) === 'exists' ? 'exists' : 'renameFailed'
    }
  }

  async function remove(name: string) {
    try {
      await deleteProject(name)
      return null
    } catch (failure) {
      logFailure('deleteProject')(failure)
      return 'deleteFailed'
    }
  }

  return {
    busy,
    error,
    clearError: () => setError(null),
    create: (name: string) => run(create(name)),
    rename: (oldName: string, newName: string) => run(rename(oldName, newName)),
    remove: (name: string) => run(remove(name)),
  }
}
