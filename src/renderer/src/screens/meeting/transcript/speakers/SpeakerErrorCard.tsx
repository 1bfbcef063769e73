/*
 * Shows a failed speaker operation as a floating alert that stays until the parent takes it away
 * on dismissal.
 */
import { useTranslation } from 'react-i18next'
import { FloatingCard } from '../../../../components/progress/FloatingCard.tsx'
import { ProgressCard } from '../../../../components/progress/ProgressCard.tsx'
import type { SpeakerFailure } from './useCast.ts'

interface SpeakerErrorCardProps {
  failure: SpeakerFailure
  onDismiss: () => void
}

export function SpeakerErrorCard({ failure, onDismiss }: SpeakerErrorCardProps) {
  const { t } = useTranslation('meetingDetail')
  // The failure doubles as the translation key, as in speakerMenu.mergeFailed, so a new
  // SpeakerFailure needs a text of that name.
  const message = t(`speakerMenu.${failure}`)
  return (
    <FloatingCard role="alert" aria-label={message}>
      <ProgressCard
        error
        icon="users"
        label={message}
        action={{ icon: 'x', label: t('dismiss'), onClick: onDismiss }}
      />
    </FloatingCard>
  )
}
