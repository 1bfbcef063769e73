/*
 * Opens a form dialog from a button, and from that form a second dialog that asks to confirm a
 * deletion. Each level owns the flag that shows the next one and passes down a callback that
 * clears it, so closing the confirmation returns to the form. No data is deleted or imported:
 * importing closes the form, and confirming only puts the dialog into its busy state.
 */
import { CloseButton } from '@kelo/ui'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { ConfirmDeleteModal } from '../../../src/renderer/src/components/modal/ConfirmDeleteModal.tsx'
import { Modal } from '../../../src/renderer/src/components/modal/Modal.tsx'
import { Select } from '../../../src/renderer/src/components/select/Select.tsx'
import { AppContext } from '../../../src/renderer/src/state/useApp.ts'
import { report } from '../report.ts'
import { appWith, Specimen, sample } from '../specimen.tsx'

/** Its deletion fails when the window gets a "deletion-failed" event. */
function Confirmation({ onClose }: { onClose: () => void }) {
  const { t } = useTranslation('common')
  // Stays true after confirming until the failure event arrives, so a test can look at the busy
  // dialog for as long as it needs.
  const [busy, setBusy] = useState(false)
  return (
    <ConfirmDeleteModal
      title={sample('Удалить проект?', 'Delete the project?')}
      sub={sample(
        'Встречи проекта «Переезд офиса и согласование бюджета» останутся в библиотеке.',
        'The meetings of "Office move and budget approval" stay in the library.',
      )}
      cancelLabel={t('cancel')}
      confirmLabel={t('delete')}
      deletingLabel={t('deleting')}
      busy={busy}
      onCancel={onClose}
      onConfirm={() => {
        setBusy(true)
        // `once` removes the listener after the first event, so a new attempt after a failure
        // registers its own.
        window.addEventListener('deletion-failed', () => setBusy(false), { once: true })
      }}
    />
  )
}

/**
 * Mounted only while open, so its state starts afresh on each opening: project 'a' and no
 * confirmation.
 */
function Form({ onClose }: { onClose: () => void }) {
  const { t } = useTranslation('common')
  const [project, setProject] = useState('a')
  // The confirmation is rendered inside this Modal, which puts one dialog on top of another.
  // Cancelling it clears only this flag, so the typed title and chosen project survive.
  const [confirming, setConfirming] = useState(false)
  const projectLabel = sample('Проект', 'Project')
  // Value 'a' gets the label 'Project A' in English.
  const options = ['a', 'b', 'c'].map((value) => ({
    value,
    label: `${projectLabel} ${value.toUpperCase()}`,
  }))
  return (
    <Modal className="dialog-form" labelledBy="form-title" onClose={onClose}>
      <h2 id="form-title">{sample('Импорт записи', 'Import a recording')}</h2>
      <p className="sub">
        {sample('Файл обрабатывается на этом устройстве.', 'The file is processed on this device.')}
      </p>
      <label className="field">
        <span className="field-label">{sample('Название', 'Title')}</span>
        <input className="input" defaultValue={sample('Планёрка', 'Weekly sync')} />
      </label>
      <div className="field">
        <span className="field-label">{projectLabel}</span>
        <Select
          className="input"
          ariaLabel={projectLabel}
          options={options}
          value={project}
          onChange={(value) => {
            // The report records the choice for tests; the state update is what makes the Select
            // show it.
            report('project', value)
            setProject(value)
          }}
        />
      </div>
      <div className="dialog-actions">
        <button type="button" className="btn" onClick={() => setConfirming(true)}>
          {t('delete')}
        </button>
        <button type="button" className="btn primary" onClick={onClose}>
          {sample('Импортировать', 'Import')}
        </button>
      </div>
      <CloseButton
        className="set-close"
        aria-label={sample('Закрыть', 'Close')}
        onClick={onClose}
      />
      {confirming && <Confirmation onClose={() => setConfirming(false)} />}
    </Modal>
  )
}

/**
 * Created outside the component so that opening and closing do not produce a new context value.
 */
const app = appWith({})

export function Section() {
  // Only the form depends on this flag; the context provider around it stays mounted.
  const [open, setOpen] = useState(false)
  return (
    <Specimen title="Dialogs">
      <button type="button" className="btn" onClick={() => setOpen(true)}>
        Open
      </button>
      <AppContext value={app}>{open && <Form onClose={() => setOpen(false)} />}</AppContext>
    </Specimen>
  )
}
