/*
 * Puts prepared answers into the thread as finished entries marked `demo`. That mark, together
 * with the question's text, is also how a used prompt is recognised and no longer offered.
 */
import type { AnalyticsEventParams } from '@kelo/validation'
import { DEMO_AGENT_PROMPTS, type DemoAgentPrompt } from '../../../../shared/demo/agentPrompts.ts'
import type { AgentDeps } from './agentDeps.ts'
import { type AgentState, hasPending, newEntry } from './agentState.ts'

type PromptName = AnalyticsEventParams['demo_agent_prompt_used']['prompt']

/**
 * A prompt whose id is not listed here is still answered, but not counted.
 */
const DEMO_PROMPT_ANALYTICS: Record<string, PromptName> = {
  'demo-about': 'about',
  'demo-summary': 'summary',
  'demo-search': 'search',
}

export function demoPromptsLeft({ thread }: AgentState): DemoAgentPrompt[] {
  return DEMO_AGENT_PROMPTS.filter(
    ({ question }) => !thread.some(({ q, demo }) => demo && q === question),
  )
}

/** Answers that ship with the demo meeting, and so need no account, network or consent. */
export function createDemoPrompts({ store, actions }: Pick<AgentDeps, 'store' | 'actions'>) {
  return {
    askDemoPrompt({ id, question, answer, citations = [] }: DemoAgentPrompt): void {
      // The thread takes one question at a time, so the prompt stays on offer.
      if (hasPending(store.get())) return
      const prompt = DEMO_PROMPT_ANALYTICS[id]
      if (prompt) actions.track('demo_agent_prompt_used', { prompt })

      const entry = newEntry({ q: question, a: answer, citations, demo: true })
      store.set(({ thread }) => ({ thread: [...thread, entry] }))
      actions.markAgentAsked()
    },
  }
}
