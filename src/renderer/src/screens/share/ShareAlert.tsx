/*
 * Shows a share failure as an alert, taking the text from the failure's kind; only `openFailed`
 * also puts the mail client's name into it.
 */
import { Icon } from '@kelo/ui'
import { useTranslation } from 'react-i18next'
import type { ShareFailure } from './usePreparation.ts'

export function ShareAlert({ failure }: { failure: ShareFailure }) {
  const { t } = useTranslation('share')
  return (
    <p className="notice danger" role="alert">
      <Icon name="alert" size={16} />
      {failure.kind === 'openFailed'
        ? t('error.openFailed', { client: t(`clientAcc.${failure.client}`) })
        : t(`error.${failure.kind}`)}
    </p>
  )
}
