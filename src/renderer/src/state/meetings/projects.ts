import type { ListedMeeting } from '@kelo/shared-types'
import { DEFAULT_PROJECT_NAME, projectOf } from '../../../../shared/meetings/projects.ts'
import { afterPress } from '../../lib/browser/presses.ts'
import { clampParticipants } from '../../lib/clamp.ts'
import { messageOf } from '../../lib/errors/ipcError.ts'
import { logFailure } from '../../lib/errors/logFailure.ts'
import type { ModuleDeps } from '../moduleDeps.ts'
import { storeDefaultProject } from '../preferences.ts'
import { resolveOriginRoute } from '../recording/origin.ts'
import { isCapturing } from '../recordingState.ts'
import { uncovered } from '../window/navigation.ts'

export type ProjectRefusal = 'exists' | 'failed'

export const projectRefusal = (error: unknown): ProjectRefusal =>
  messageOf(error).includes('PROJECT_EXISTS') ? 'exists' : 'failed'

/** A name gives its project another place in the lists, which must not move under a pressed button. */
const pressEnds = () => new Promise<void>(afterPress)

/** The projects, and what a new recording starts with. */
export function createProjects({ store, kelo }: Pick<ModuleDeps, 'store' | 'kelo'>) {
  function setDefaultProject(defaultProject: string): void {
    storeDefaultProject(defaultProject)
    store.set({ defaultProject, lastProject: null })
  }

  /** Saved under the old name, a running recording would bring that project back. */
  function moveRecording(from: string, to: string): boolean {
    const { recording } = store.get()
    const moves = isCapturing(recording.phase) && recording.project === from
    if (moves) store.set({ recording: { ...recording, project: to } })
    return moves
  }

  /** A deletion that was refused midway has already taken some of the project's meetings. */
  async function dropDeleted(members: Set<string>): Promise<void> {
    const stored = new Set((await kelo.listMeetings()).map(({ id }) => id))
    store.set((state) => {
      const meetings = state.meetings.filter(({ id }) => stored.has(id) || !members.has(id))
      return { meetings, route: resolveOriginRoute({ ...state, meetings }, state.route) }
    })
  }

  /** The request makes the project `name` its `successor` or, without one, deletes its meetings. */
  async function follow(name: string, successor: string | null, request: Promise<string[]>) {
    const isMember = (meeting: ListedMeeting) => projectOf(meeting) === name
    const members = new Set(
      store
        .get()
        .meetings.filter(isMember)
        .map(({ id }) => id),
    )
    const project = successor ?? DEFAULT_PROJECT_NAME
    // At once, since the recording may stop while the project's folders are still moving.
    const hasMoved = moveRecording(name, project)
    const projectsExtra = await request.catch(async (error) => {
      if (hasMoved) moveRecording(project, name)
      if (successor === null) await dropDeleted(members).catch(logFailure('listMeetings'))
      throw error
    })
    await pressEnds()
    const { defaultProject, lastProject, projectFilter } = store.get()
    // One that was saved into the project meanwhile has stayed there.
    const meetings = store.get().meetings.flatMap((meeting) => {
      if (!members.has(meeting.id) || !isMember(meeting)) return [meeting]
      return successor === null ? [] : [{ ...meeting, project: successor }]
    })
    store.batch(() => {
      store.set({ meetings, projectsExtra, renamedProject: { name, successor } })
      if (projectFilter === name) store.set({ projectFilter: successor })
      setDefaultProject(defaultProject === name ? project : defaultProject)
      store.set({ lastProject: lastProject === name ? successor : lastProject })
      moveRecording(name, project)
      // The open meeting may have gone with its project.
      store.set((state) => ({ route: resolveOriginRoute(state, state.route) }))
    })
  }

  return {
    actions: {
      setDefaultProject,

      /** Creates the project and shows it. Never rejects: a refusal is answered, and changes nothing. */
      async addProject(typed: string): Promise<ProjectRefusal | null> {
        const name = typed.trim().normalize()
        try {
          const projectsExtra = name ? await kelo.createProject(name) : store.get().projectsExtra
          await pressEnds()
          store.set((state) => ({
            // The settings, where projects are created too, stay open.
            ...uncovered(state),
            projectsExtra,
            route: 'library',
            projectFilter: name || null,
          }))
          return null
        } catch (error) {
          logFailure('createProject')(error)
          return projectRefusal(error)
        }
      },

      renameProject: async (oldName: string, newName: string): Promise<void> =>
        follow(oldName, newName.trim().normalize(), kelo.renameProject(oldName, newName)),

      deleteProject: async (name: string): Promise<void> =>
        follow(name, null, kelo.deleteProject(name)),

      /** Null is an explicit choice of automatic. */
      setNextParticipantCount: (count: number | null) =>
        store.set({ nextParticipantCount: count === null ? null : clampParticipants(count) }),
    },
  }
}
