/*
 * Holds the rows for the chat switcher and connects them with the app and agent actions. The
 * methods return nothing and catch failed requests themselves, so callers need not wait or handle
 * errors; failures go to the console.
 */
import type { AgentConversationSummary } from '@kelo/shared-types'
import { useState } from 'react'
import { useAppActions } from '../../../state/useApp.ts'
import { useAgentActions } from '../useAgent.tsx'

export type ConversationList = ReturnType<typeof useConversationList>

const logged = (what: string) => (error: unknown) => console.error(`Kelo: failed to ${what}`, error)

/** The saved conversations as last fetched. A change shows at once, and is undone if it fails. */
export function useConversationList() {
  const { listAgentConversations, renameAgentConversation } = useAppActions()
  const { loadConversation, deleteConversation } = useAgentActions()
  const [rows, setRows] = useState<AgentConversationSummary[]>([])

  // Works on the rows as they are when the update runs, so a late undo of a rename alters that one
  // title and keeps other changes.
  const showTitle = (id: string, title: string) =>
    setRows((current) => current.map((row) => (row.id === id ? { ...row, title } : row)))

  return {
    rows,

    refresh(): void {
      // A failed fetch leaves the earlier rows in place.
      listAgentConversations().then(setRows, logged('list agent conversations'))
    },

    load(id: string): void {
      loadConversation(id).catch(logged('load agent conversation'))
    },

    // The old title comes from the row as it was passed in: if renaming "A" to "B" fails, "A" is
    // shown again.
    rename({ id, title: previous }: AgentConversationSummary, title: string): void {
      showTitle(id, title)
      renameAgentConversation(id, title).catch((error) => {
        logged('rename agent conversation')(error)
        showTitle(id, previous)
      })
    },

    remove(id: string): void {
      setRows(rows.filter((row) => row.id !== id))
      deleteConversation(id).catch((error) => {
        logged('delete agent conversation')(error)
        setRows(rows)
      })
    },
  }
}
