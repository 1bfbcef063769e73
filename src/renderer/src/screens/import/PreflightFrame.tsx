/*
 * Draws the shared shell of the import dialogs: the file's name, a title field, the caller's rows
 * and the two buttons. It holds no form state; an edit of the title goes up through a callback and
 * comes back as a prop. When the file is a retry, an alert gives the reason and the confirm button
 * offers an import without the link.
 */
import { Icon, type IconName } from '@kelo/ui'
import { MEETING_TITLE_MAX } from '@kelo/validation'
import { type ReactNode, useId } from 'react'
import { useTranslation } from 'react-i18next'
import { Modal } from '../../components/modal/Modal.tsx'
import { tipIfClipped } from '../../components/tooltip/tip.ts'
import { defaultTitle, type Preflight } from './preflightForm.ts'
import { Row } from './rows.tsx'
import './preflight.css'

interface PreflightFrameProps {
  file: Preflight
  icon: IconName
  /** The dialog's own group of texts. */
  wording: 'importDialog' | 'noteImportDialog'
  /**
   * May be empty, in which case the default title shows as a placeholder. The length limit on the
   * field curbs typing only and does not shorten a longer value passed in.
   */
  title: string
  onTitle: (title: string) => void
  onConfirm: () => void
  /**
   * Serves the cancel button and is also the modal's close handler.
   */
  onCancel: () => void
  /** The rows below the title. */
  children: ReactNode
}

/** What both import dialogs have: the file, its title, and the two answers. */
export function PreflightFrame(props: PreflightFrameProps) {
  const { file, icon, wording, title, onTitle, onConfirm, onCancel, children } = props
  const { t } = useTranslation(['importAndModels', 'common'])
  // One id names the dialog by its heading and, with a suffix, describes it by the file name. It
  // is unique per instance, as both dialogs can be on the page at once.
  const headingId = useId()

  return (
    <Modal
      isPutAside
      className="dialog-form preflight"
      labelledBy={headingId}
      describedBy={`${headingId}-file`}
      onClose={onCancel}
    >
      <header className="preflight-head">
        <span className="ic">
          <Icon name={icon} size={18} />
        </span>
        <div>
          <h2 id={headingId} className="eyebrow">
            {t(`${wording}.eyebrow`)}
          </h2>
          <p
            id={`${headingId}-file`}
            className="preflight-file ellipsis"
            {...tipIfClipped(file.name)}
          >
            {file.name}
          </p>
        </div>
      </header>
      <div>
        <Row label={t(`${wording}.titleLabel`)}>
          <input
            className="input"
            value={title}
            maxLength={MEETING_TITLE_MAX}
            placeholder={defaultTitle(file)}
            aria-label={t(`${wording}.titleAriaLabel`)}
            onChange={(event) => onTitle(event.target.value)}
          />
        </Row>
        {children}
      </div>
      {file.retry && (
        <p className="notice danger" role="alert">
          <Icon name="alert" size={16} />
          {t(`eventLink.${file.retryReason ?? 'missing'}`)}
        </p>
      )}
      <div className="dialog-actions">
        <button type="button" className="btn" onClick={onCancel}>
          {t('common:cancel')}
        </button>
        <button type="button" className="btn primary" onClick={onConfirm}>
          {t(file.retry ? 'eventLink.importWithoutLink' : `${wording}.confirm`)}
        </button>
      </div>
    </Modal>
  )
}
