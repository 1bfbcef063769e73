import { useTranslation } from 'react-i18next'
import { QuestionDialog } from '../modal/QuestionDialog.tsx'
import './cloud.css'

interface ConsentDialogProps {
  titleId: string
  /** Names the action that goes on once the user agrees. */
  confirmLabel: string
  onCancel: () => void
  onConfirm: () => void
}

/** The one consent to cloud processing, in the same words wherever it is asked for. */
export function ConsentDialog({ titleId, confirmLabel, onCancel, onConfirm }: ConsentDialogProps) {
  const { t } = useTranslation('common')
  return (
    <QuestionDialog
      className="cloud-consent"
      icon="shield"
      smallIcon
      title={t('consentTitle')}
      titleId={titleId}
      sub={t('consentBody')}
      cancelLabel={t('cancel')}
      confirmLabel={confirmLabel}
      onCancel={onCancel}
      onConfirm={onConfirm}
    />
  )
}
