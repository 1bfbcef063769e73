/*
 * Keeps one agent in React context for the components below the provider. Reads go through a
 * selector on the agent's store and calls go through its `actions`, and both paths throw when no
 * provider is above them.
 */
import { createContext, type ReactNode, useContext, useEffect, useState } from 'react'
import { agentPushes } from '../../kelo.ts'
import { useSelection } from '../../lib/useSelection.ts'
import { useAppActions, useAppState, useAppStore } from '../../state/useApp.ts'
import { type AgentState, contextMeetingOf } from '../store/agentState.ts'
import { type Agent, createAgent } from '../store/createAgent.ts'

const AgentContext = createContext<Agent | null>(null)

/** The agent is made with this element and goes with it. */
export function AgentProvider({ children }: { children: ReactNode }) {
  const app = useAppStore()
  const actions = useAppActions()
  // The function form keeps one agent across renders; a plain `createAgent` call here would build
  // another on each of them.
  const [agent] = useState(() => createAgent({ app, actions, pushes: agentPushes }))
  // `start` returns its teardown, which React runs when the provider goes.
  useEffect(() => agent.start(), [agent])
  return <AgentContext value={agent}>{children}</AgentContext>
}

function useAgent(): Agent {
  const agent = useContext(AgentContext)
  if (!agent) throw new Error('useAgent outside provider')
  return agent
}

export function useAgentState<T>(select: (state: AgentState) => T): T {
  return useSelection(useAgent().store, select)
}

export function useAgentActions(): Agent['actions'] {
  return useAgent().actions
}

/** The title of the meeting on screen, and whether the next question is about that meeting. */
export function useOpenMeeting(): { title: string | undefined; contextOn: boolean } {
  const title = useAppState((state) => contextMeetingOf(state)?.title)
  const isUsed = useAgentState((state) => state.usesOpenMeeting)
  // The stored switch can be on with no meeting open, so a title is needed too.
  return { title, contextOn: title !== undefined && isUsed }
}
