import type { TranscriptEditorHandle } from '@kelo/ui'
import type { RefObject } from 'react'
import type { AppActions } from '../../../../state/createApp.ts'
import type { SpeakerFailure } from './useCast.ts'

interface OperationDeps extends Pick<AppActions, 'createSpeaker' | 'mergeSpeakers'> {
  meetingId: string
  /** Empty once the transcript has left the screen, which ends an operation between its steps. */
  editor: RefObject<TranscriptEditorHandle | null>
  onMerged(): void
  onFailure(failure: SpeakerFailure): void
}

/** The operations that work on the stored transcript, and so have the editor save it first. */
export function speakerOperations(deps: OperationDeps) {
  const { meetingId, editor, onMerged, onFailure } = deps

  function reassign(segmentId: string, speakerId: string) {
    editor.current?.reassign(segmentId, speakerId)
    editor.current?.focusSpeaker(segmentId)
  }

  return {
    reassign,

    glue(segmentId: string) {
      editor.current?.glueWithPrevious(segmentId)
      editor.current?.focusSpeaker(segmentId)
    },

    async giveToNewSpeaker(segmentId: string) {
      editor.current?.focusSpeaker(segmentId)
      const saved = await editor.current?.flush()
      if (!editor.current) return
      const created = saved ? await deps.createSpeaker(meetingId) : null
      if (created) reassign(segmentId, created.speakerId)
      else onFailure('newSpeakerFailed')
    },

    async merge(fromId: string, intoId: string) {
      const saved = await editor.current?.flush()
      if (!editor.current) return
      if (saved && (await deps.mergeSpeakers(meetingId, fromId, intoId))) onMerged()
      else onFailure('mergeFailed')
    },
  }
}
