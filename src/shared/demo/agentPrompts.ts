/*
 * Holds ready answers about the demo meeting, with citations that `citeDemo` completes with that
 * meeting's id and title, so a prompt supplies only timecodes.
 */
import type { AgentCitation } from '@kelo/shared-types'
import { DEMO_MEETING_ID, DEMO_TITLE } from './demoMeeting.ts'

/** A question about the demo meeting that the agent panel answers without asking the service. */
export interface DemoAgentPrompt {
  id: string
  question: string
  answer: string
  citations?: AgentCitation[]
}

export const DEMO_AGENT_PROMPTS: readonly DemoAgentPrompt[] = [
  {
    id: 'demo-about',
    question: 'О чём эта встреча?',
    answer:
      'Это короткое знакомство с Кело: как выглядят транскрипт и саммари, что умеет агент и как вам записать свою встречу.',
    citations: [citeDemo('00:14'), citeDemo('00:36')],
  },
  {
    id: 'demo-summary',
    question: 'Как получить саммари?',
    answer:
      'Откройте встречу, перейдите на вкладку «Саммари» и выберите шаблон. Для этого нужно войти в аккаунт. Свои шаблоны вы можете создать в настройках.',
    citations: [citeDemo('00:24')],
  },
  {
    id: 'demo-search',
    question: 'Как найти, где обсуждали тему?',
    answer:
      'Спросите меня своими словами, например: «Где мы обсуждали бюджет?» Я отвечу и дам ссылку на встречу с примерным временем. В этой встрече об агенте говорят вот здесь, перейдите по ссылке.',
    citations: [citeDemo('00:36')],
  },
]

/**
 * Must stay a function declaration: the list above calls it while the module loads, which works
 * because declarations are hoisted, and a `const` arrow would throw there. `tc` has to equal the
 * `tc` of an entry in `DEMO_PARAGRAPHS`, such as '00:36'.
 */
function citeDemo(tc: string): AgentCitation {
  return { meetingId: DEMO_MEETING_ID, title: DEMO_TITLE, tc, kind: 'meeting' }
}
