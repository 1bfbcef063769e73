import { Icon } from '@kelo/ui'
import { useId, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { Modal } from '../../../components/modal/Modal.tsx'
import { IncludeNotesSwitch, TemplateChips } from './GenerationChoices.tsx'
import type { GenerationProps } from './useSummaryGeneration.ts'

/** The template chosen here serves this one generation. */
export function RegenerateDialog(props: GenerationProps & { onClose: () => void }) {
  const { meeting, generation, onClose } = props
  const { t } = useTranslation(['meetingDetail', 'common'])
  const titleId = useId()
  const [templateId, setTemplateId] = useState(generation.templateId)

  return (
    <Modal className="dialog-compact summary-regenerate" labelledBy={titleId} onClose={onClose}>
      <div className="big-ic">
        <Icon name="sparkle" size={24} />
      </div>
      <h2 id={titleId}>{t('regenerateSummaryTitle')}</h2>
      <div className="sub">{t('regenerateSummaryBody')}</div>
      <TemplateChips selectedId={templateId} onSelect={setTemplateId} />
      <IncludeNotesSwitch meeting={meeting} generation={generation} />
      <div className="confirm-actions">
        <button type="button" className="btn" onClick={onClose}>
          {t('common:cancel')}
        </button>
        <button
          type="button"
          className="btn primary"
          disabled={!templateId}
          onClick={() => {
            onClose()
            if (templateId) void generation.start(meeting, templateId)
          }}
        >
          {t('regenerateSummary')}
        </button>
      </div>
    </Modal>
  )
}
