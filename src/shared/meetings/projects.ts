/** The project that always exists. A meeting without a project belongs to it. */
export const DEFAULT_PROJECT_NAME = 'Без проекта'

export function projectOf(meeting: { project?: string }): string {
  return meeting.project || DEFAULT_PROJECT_NAME
}
