/*
 * Tells a user who is neither signed in nor a guest that sign-in waits for the running recording.
 * The card is derived from the store alone, so it goes as soon as capture ends or either condition
 * changes.
 */
import { useTranslation } from 'react-i18next'
import { FloatingCard } from '../../components/progress/FloatingCard.tsx'
import { ProgressCard } from '../../components/progress/ProgressCard.tsx'
import { useSaid } from '../../lib/speech.ts'
import type { State } from '../../state/appStore.ts'
import { isCapturing } from '../../state/recordingState.ts'
import { useAppState } from '../../state/useApp.ts'

const isHeldBack = ({ signedIn, guestMode, recording }: State) =>
  !signedIn && !guestMode && isCapturing(recording.phase)

/** Stands for the sign-in screen, which a running recording holds back. */
export function SignInWaitsCard() {
  const { t } = useTranslation('recording')
  const waits = useAppState(isHeldBack)
  const text = t('signInWaits')
  // The hook runs in every render and gets false while nothing waits.
  useSaid(waits && text)
  return (
    waits && (
      <FloatingCard className="beside-jobs">
        <ProgressCard className="wraps" icon="user" label={text} />
      </FloatingCard>
    )
  )
}
