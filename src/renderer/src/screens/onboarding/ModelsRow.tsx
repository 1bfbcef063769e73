/*
 * Draws the setup row for the models. modelsStage reduces the store's model status to a stage, and
 * that stage alone decides the description, the control on the right and whether the row counts as
 * settled.
 */
import { Button } from '@kelo/ui'
import { useTranslation } from 'react-i18next'
import { Done } from '../../components/setup/Done.tsx'
import { modelsStage } from '../../components/setup/modelsStage.ts'
import { useAppActions, useAppState } from '../../state/useApp.ts'
import { SetupRow } from './SetupRow.tsx'

export function ModelsRow() {
  const { t } = useTranslation('onboarding')
  const { startModelDownload, retryEmbeddingDownload } = useAppActions()
  const stage = useAppState((state) => modelsStage(state.modelStatus))

  function status() {
    switch (stage.shows) {
      case 'ready':
        return <Done>{t('model.ready')}</Done>
      case 'progress':
        return <span className="mono muted">{stage.percent}%</span>
      case 'searchDownload':
        return (
          <Button size="small" variant="secondary" onClick={() => retryEmbeddingDownload()}>
            {t('model.download')}
          </Button>
        )
      // Takes 'download' and 'retry', which run the same action and differ only in their label,
      // model.download or model.retry.
      default:
        return (
          <Button size="small" onClick={() => startModelDownload()}>
            {t(`model.${stage.shows}`)}
          </Button>
        )
    }
  }

  // The key holds the stage's name but not its percent, so going from 40% to 41% updates the row
  // in place, while reaching 'ready' mounts a new one.
  return (
    <SetupRow
      key={stage.shows}
      icon="download"
      title={t('model.title')}
      description={t(`model.${stage.description}`)}
      settled={stage.shows === 'ready'}
    >
      {status()}
    </SetupRow>
  )
}
