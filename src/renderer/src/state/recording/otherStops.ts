import type { Unsubscribe } from '../../../../shared/listeners.ts'
import { teardownOf } from '../../lib/teardown.ts'
import type { Jobs } from '../jobs/jobs.ts'
import { lostAudioCard } from '../jobs/slots.ts'
import type { MeetingList } from '../meetings/meetingList.ts'
import { defaultTitle } from '../recordingState.ts'
import { rescuedText } from './stopFailure.ts'

interface OtherStopsDeps {
  list: Pick<MeetingList, 'insertMeeting'>
  jobs: Pick<Jobs, 'add'>
}

/** Shows what became of recordings that an earlier page, or an earlier run, has stopped. */
export function listenToOtherStops({ list, jobs }: OtherStopsDeps): Unsubscribe {
  const bridge = window.keloCapture
  return teardownOf(
    bridge?.onMeetingStored(list.insertMeeting),
    bridge?.onRecordingRescued(({ title, hasNotes }) =>
      jobs.add(lostAudioCard(title ?? defaultTitle(), rescuedText(hasNotes))),
    ),
  )
}
