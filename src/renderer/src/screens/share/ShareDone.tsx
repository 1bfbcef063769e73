/*
 * Guides the user through what is left to do once a draft is prepared: paste the text, attach the
 * saved file if there is one, and check the letter. The prepared request and its result decide
 * which steps and title appear. Both copy links go through one `copy` helper, which asks the share
 * bridge and then either confirms on the link and aloud or raises the shared alert.
 */
import { classNames, Icon } from '@kelo/ui'
import { useId, useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { ShareBridge } from '../../../../shared/api/index.ts'
import { Modal } from '../../components/modal/Modal.tsx'
import { logFailure } from '../../lib/errors/logFailure.ts'
import { say } from '../../lib/speech.ts'
import { useFeedback } from '../../lib/useFeedback.ts'
import { askShare } from './nativeShare.ts'
import { ShareAlert } from './ShareAlert.tsx'
import { GENERIC_FAILURE, type PreparedShare } from './usePreparation.ts'

type CopyAction = 'copyAgain' | 'copyAddresses'

/**
 * `copied` names the link that was used last, so each link compares it with its own action and
 * only that one turns into the check mark.
 */
function CopyLink(props: { action: CopyAction; copied: CopyAction | null; onClick: () => void }) {
  const { t } = useTranslation('share')
  const isCopied = props.copied === props.action
  return (
    <button
      type="button"
      className={classNames('link-btn share-copy', isCopied && 'copied')}
      onClick={props.onClick}
    >
      <Icon name={isCopied ? 'check' : 'copy'} size={14} />
      {t(isCopied ? 'done.copied' : `done.${props.action}`)}
    </button>
  )
}

/** What the dialog says, without its buttons. */
const MESSAGES = ['dropped', 'paste', 'file', 'check', 'clipboard'] as const

interface ShareDoneProps extends PreparedShare {
  onClose: () => void
}

/** The few steps that finish the letter in the user's mail. */
export function ShareDone({ request, result, onClose }: ShareDoneProps) {
  const { t } = useTranslation('share')
  const titleId = useId()
  // Derives an element id for each message from the dialog's own id, so that the ids stay unique
  // on the page and `describedBy` can list them.
  const idOf = (message: (typeof MESSAGES)[number]) => `${titleId}-${message}`
  // One value serves both links, so confirming one replaces the confirmation of the other. It
  // clears itself after a moment.
  const [copied, showCopied] = useFeedback<CopyAction>()
  const [copyFailed, setCopyFailed] = useState(false)
  const { meetingId, recipients, client } = request
  const { savedFile, toDropped, pasteKey: key } = result

  // Clears the old alert first, so a retry that works leaves no stale error behind.
  async function copy(action: CopyAction, write: (share: ShareBridge) => Promise<boolean>) {
    setCopyFailed(false)
    // A missing bridge, a rejected request and an answer of `false` all end up as the same
    // failure.
    const isCopied = await askShare(write).catch(() => false)
    if (!isCopied) return setCopyFailed(true)
    showCopied(action)
    say(t('done.copied'))
  }

  const copyAgain = () => copy('copyAgain', (share) => share.copyText())
  // Unlike `copyText`, this request answers with an object, so its `ok` is unwrapped to fit the
  // boolean that `copy` expects.
  const copyAddresses = () =>
    copy(
      'copyAddresses',
      async (share) => (await share.copyAddresses({ meetingId, recipients })).ok,
    )
  // A failure here is only logged; the alert below is kept for copying.
  const revealFile = () =>
    askShare((share) => share.revealFile()).catch(logFailure('share revealFile'))

  // The description lists the ids of all five messages, though `dropped` and `file` may not be
  // rendered: ids that match no element are skipped when the description is built. The ids sit on
  // the texts and not on their wrappers, which keeps the labels of the copy links out of what is
  // read.
  return (
    <Modal
      className="share-dialog"
      labelledBy={titleId}
      describedBy={MESSAGES.map(idOf).join(' ')}
      onClose={onClose}
    >
      <div className="share-done-head">
        <span className="ic sage">
          <Icon name="check" size={18} />
        </span>
        <h2 id={titleId}>
          {client === 'copy'
            ? t('done.titleCopied')
            : t('done.titleOpened', { client: t(`clientIn.${client}`) })}
        </h2>
      </div>

      {toDropped && (
        <div className="notice">
          <Icon name="info" size={16} />
          <div>
            <p id={idOf('dropped')}>{t('done.toDropped')}</p>
            <CopyLink action="copyAddresses" copied={copied} onClick={copyAddresses} />
          </div>
        </div>
      )}

      <ol className="share-steps">
        <li>
          <p id={idOf('paste')}>
            {t(client === 'copy' ? 'done.stepPasteCopy' : 'done.stepPaste', { key })}
          </p>
          <CopyLink action="copyAgain" copied={copied} onClick={copyAgain} />
        </li>
        {savedFile && <li id={idOf('file')}>{t('done.stepFile')}</li>}
        <li id={idOf('check')}>{t('done.stepCheck')}</li>
      </ol>

      <p id={idOf('clipboard')} className="set-hint">
        {t('done.clipboard')}
      </p>
      {copyFailed && <ShareAlert failure={GENERIC_FAILURE} />}

      <div className="dialog-actions">
        {savedFile && (
          <button type="button" className="btn" onClick={revealFile}>
            <Icon name="folder" size={15} />
            {t('done.reveal')}
          </button>
        )}
        <button type="button" className="btn primary" onClick={() => onClose()}>
          {t('done.finish')}
        </button>
      </div>
    </Modal>
  )
}
