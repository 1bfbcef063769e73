/*
 * Runs the assistant's store and actions on a started application whose bridge `agentService`
 * answers. The application starts first, since the agent is built from its store and actions.
 */
import { onTestFinished } from 'vitest'
import { createAgent } from '../../../src/renderer/src/agent/store/createAgent.ts'
import { agentService } from './agentService.ts'
import { pageObjects } from './fakePage.ts'
import { type AppSetup, settle, startApp } from './startApp.tsx'

/** The agent without its panel, inside a started application. */
export async function startAgent({ api, state }: AppSetup = {}) {
  const service = agentService()
  // The caller's `api` comes last and wins; replacing `askAgentStream` this way leaves
  // `service.requests` empty.
  const app = await startApp({ api: { ...service.api, ...api }, state })
  const agent = createAgent({
    app: app.store,
    actions: app.actions,
    pushes: pageObjects.keloCapture,
  })
  const unmount = agent.start()
  onTestFinished(unmount)
  await settle()

  return {
    ...agent.actions,
    app,
    kelo: app.kelo,
    service,
    unmount,
    state: agent.store.get,
    last: () => agent.store.get().thread.at(-1),
    events: () => app.events().filter(([name]) => name.startsWith('agent_')),
    async ask(question: string): Promise<void> {
      agent.actions.setDraft(question)
      agent.actions.send()
      // The question is sent by now, but its reply waits until the test plays one through
      // `service`.
      await settle()
    },
  }
}

export type TestAgent = Awaited<ReturnType<typeof startAgent>>
