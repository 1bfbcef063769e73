/*
 * Keeps the draft, the attachments and the open-meeting switch in the agent's store, and makes a
 * question of them. `send` checks that a question may go, empties the field and hands the question
 * to `ask`. `start` watches the app, so that the switch and the attachments follow what is open
 * and what still exists.
 */
import type { ListedMeeting } from '@kelo/shared-types'
import { AGENT_QUERY_MAX_CHARS, cutText } from '@kelo/validation'
import { i18n } from '../../i18n/i18n.ts'
import { teardownOf } from '../../lib/teardown.ts'
import { findMeeting } from '../../state/meetings/meetingList.ts'
import type { Question } from '../turns/turns.ts'
import type { AgentDeps } from './agentDeps.ts'
import {
  type AgentState,
  contextMeetingOf,
  hasPending,
  isOnDemo,
  type MeetingRef,
} from './agentState.ts'

/** Typed at the end of the draft, it opens the list of meetings. */
export const MENTION = '@'

function aboutAttachments(attached: MeetingRef[]): string {
  const files = attached.map(({ name }) => name).join(', ')
  // Several long names could pass the limit that a typed question has to keep, so the finished
  // text is cut to it.
  return cutText(i18n.t('agentPanel:fileQuestionFallback', { files }), AGENT_QUERY_MAX_CHARS)
}

/** Such a question stays in the field to be shortened. */
export const isTooLong = ({ draft }: AgentState) => draft.trim().length > AGENT_QUERY_MAX_CHARS

/**
 * Null when there is nothing to ask: a draft of spaces counts as empty. Typed text comes first,
 * and attachments on their own get a question made of their names.
 */
function questionOf({ draft, attachedMeetings: attached }: AgentState): Question | null {
  const typed = draft.trim()
  if (typed === '' && attached.length === 0) return null
  const attachedMeetings = attached.map(({ id, title: name }) => ({ id, name }))
  return { query: typed || aboutAttachments(attachedMeetings), attached, attachedMeetings }
}

interface ComposerDeps extends Pick<AgentDeps, 'store' | 'app'> {
  ask(question: Question): Promise<void>
}

/** The next question while it is being put together. */
export function createComposer({ store, app, ask }: ComposerDeps) {
  const actions = {
    setDraft: (draft: string) => store.set({ draft }),
    setUsesOpenMeeting: (usesOpenMeeting: boolean) => store.set({ usesOpenMeeting }),

    attachMeeting(meeting: ListedMeeting): void {
      // The mention sign goes even when the meeting is attached already: "see @" becomes "see ",
      // and the list stays as it was.
      const { draft, attachedMeetings } = store.get()
      const isAttached = attachedMeetings.some(({ id }) => id === meeting.id)
      store.set({
        draft: draft.endsWith(MENTION) ? draft.slice(0, -MENTION.length) : draft,
        ...(!isAttached && { attachedMeetings: [...attachedMeetings, meeting] }),
      })
    },

    detachMeeting: (meetingId: string) =>
      store.set(({ attachedMeetings }) => ({
        attachedMeetings: attachedMeetings.filter(({ id }) => id !== meetingId),
      })),

    send(): void {
      // A refused send leaves the draft and the attachments in place.
      if (isOnDemo(app.get()) || !app.get().auth || hasPending(store.get())) return
      const question = questionOf(store.get())
      if (!question || isTooLong(store.get())) return
      // The question is already built, so emptying the field takes nothing from it, and a second
      // `send` finds nothing to ask.
      store.set({ draft: '', attachedMeetings: [] })
      void ask(question)
    },
  }

  // Opening another meeting, or leaving one, turns the switch on again, so switching it off lasts
  // for one meeting only.
  const start = () =>
    teardownOf(
      app.watch(
        (state) => contextMeetingOf(state)?.id,
        () => actions.setUsesOpenMeeting(true),
      ),
      // The text of a deleted meeting must not leave the device with the next question.
      app.watch(
        (state) => state.meetings,
        (meetings) =>
          store.set(({ attachedMeetings }) => ({
            attachedMeetings: attachedMeetings.filter(({ id }) => findMeeting({ meetings }, id)),
          })),
      ),
    )

  return { actions, start }
}
