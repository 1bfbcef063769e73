/*
 * Offers the demo questions that `demoPromptsLeft` still yields as buttons, and sends the pressed
 * one to the agent through `askDemoPrompt`. The chips follow the agent state and keep none of
 * their own.
 */
import { Icon } from '@kelo/ui'
import { useTranslation } from 'react-i18next'
import { demoPromptsLeft } from '../../store/demoPrompts.ts'
import { useAgentActions, useAgentState } from '../useAgent.tsx'

export function DemoPromptChips() {
  const { t } = useTranslation('agentPanel')
  const { askDemoPrompt } = useAgentActions()
  const prompts = useAgentState(demoPromptsLeft)
  // Without this an empty but labelled group would stay on the page.
  if (prompts.length === 0) return null

  return (
    <fieldset
      className="agent-chips agent-prompts"
      aria-label={t('demoPromptsAriaLabel')}
      data-focus-heir=".agent-box textarea"
      data-coach="agent-questions"
    >
      {prompts.map((prompt) => (
        <button
          key={prompt.id}
          type="button"
          className="chip"
          lang="ru"
          onClick={() => askDemoPrompt(prompt)}
        >
          <Icon name="sparkle" size={13} />
          {prompt.question}
        </button>
      ))}
    </fieldset>
  )
}
