import { DEFAULT_PROJECT_NAME } from '../../../../shared/projects.ts'
import { clampParticipants } from '../../lib/clamp.ts'
import { logFailure } from '../../lib/errors/logFailure.ts'
import type { ModuleDeps } from '../moduleDeps.ts'
import { storeDefaultProject } from '../preferences.ts'

/** The projects, and what a new recording starts with. */
export function createProjects({ store, kelo }: Pick<ModuleDeps, 'store' | 'kelo'>) {
  function setDefaultProject(defaultProject: string): void {
    storeDefaultProject(defaultProject)
    store.set({ defaultProject })
  }

  /** The project `name` has become `successor` or, without one, has gone with its meetings. */
  async function follow(name: string, successor: string | null, projectsExtra: string[]) {
    const meetings = await kelo.listMeetings()
    const { defaultProject, projectFilter } = store.get()
    store.batch(() => {
      store.set({ meetings, projectsExtra })
      if (projectFilter === name) store.set({ projectFilter: successor })
      setDefaultProject(
        defaultProject === name ? (successor ?? DEFAULT_PROJECT_NAME) : defaultProject,
      )
    })
  }

  return {
    actions: {
      setDefaultProject,

      /** Shows the project at once, while it is being created. */
      addProject(typed: string): void {
        const name = typed.trim()
        store.set({ route: 'library', projectFilter: name || null })
        if (!name) return
        kelo
          .createProject(name)
          .then((projectsExtra) => store.set({ projectsExtra }), logFailure('createProject'))
      },

      renameProject: async (oldName: string, newName: string): Promise<void> =>
        follow(oldName, newName, await kelo.renameProject(oldName, newName)),

      deleteProject: async (name: string): Promise<void> =>
        follow(name, null, await kelo.deleteProject(name)),

      /** Null is an explicit choice of automatic. */
      setNextParticipantCount: (count: number | null) =>
        store.set({ nextParticipantCount: count === null ? null : clampParticipants(count) }),
    },
  }
}
