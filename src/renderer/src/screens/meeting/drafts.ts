import { useSyncExternalStore } from 'react'
import { createListeners } from '../../../../shared/listeners.ts'

interface Draft<Content> {
  content: Content
  /** Stays set through further attempts, until one succeeds. */
  failed: boolean
}

/**
 * Edited texts on their way to the store, by a key that names the text they were made from. A draft
 * outlives its editor, so a save that fails after the user has left loses nothing.
 */
export function createDrafts<Content>() {
  const drafts = new Map<string, Draft<Content>>()
  const revisions = new Map<string, number>()
  const attempts = new Map<string, Promise<boolean>>()
  const changes = createListeners()

  function put(key: string, draft: Draft<Content> | undefined) {
    if (draft) drafts.set(key, draft)
    else drafts.delete(key)
    changes.emit()
  }

  async function attempt(key: string, content: Content, send: () => Promise<boolean>) {
    const draft = { content, failed: drafts.get(key)?.failed ?? false }
    put(key, draft)
    const saved = await send()
    if (drafts.get(key) === draft) put(key, saved ? undefined : { content, failed: true })
    return saved
  }

  return {
    subscribe: changes.add,
    get: (key: string) => drafts.get(key),
    revision: (key: string) => revisions.get(key) ?? 0,

    /** Holds the content until `send` has succeeded. Only the newest attempt decides. */
    save(key: string, content: Content, send: () => Promise<boolean>): Promise<boolean> {
      const saved = attempt(key, content, send)
      attempts.set(key, saved)
      return saved
    },

    /** Whether no edit is left to store, once the attempt under way has ended. */
    async isStored(key: string): Promise<boolean> {
      await attempts.get(key)
      return !drafts.has(key)
    },

    discard: (key: string) => put(key, undefined),

    /** The stored text was replaced as a whole: its draft is void, and its editor starts anew. */
    supersede(key: string) {
      revisions.set(key, (revisions.get(key) ?? 0) + 1)
      put(key, undefined)
    },
  }
}

type Drafts<Content> = ReturnType<typeof createDrafts<Content>>

/** What an editor's owner needs to know of its draft. `editorKey` goes on the editor. */
export function useDraft<Content>(drafts: Drafts<Content>, key: string, stored: Content) {
  const draft = useSyncExternalStore(drafts.subscribe, () => drafts.get(key))
  const revision = useSyncExternalStore(drafts.subscribe, () => drafts.revision(key))

  return {
    editorKey: `${key}:${revision}`,
    content: draft?.content,
    failed: draft?.failed ?? false,
    /** A press on "copy" is what starts the save, so an export cannot wait for the stored text. */
    exported: draft && !draft.failed ? draft.content : stored,
    isSuperseded: () => drafts.revision(key) !== revision,
  }
}
