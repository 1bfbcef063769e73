import { createDrafts } from '../drafts.ts'

/** Unsaved summaries, by meeting id. */
export const summaryDrafts = createDrafts<string>()
