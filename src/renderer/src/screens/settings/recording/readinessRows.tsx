/*
 * Shows whether recording can work: microphone access, meeting sound and the downloaded models.
 * The two access rows draw what their hooks report and are given, while the models row reads the
 * shared state and lets `modelsStage` reduce it to an indicator and a description. A row either
 * shows that it is ready or progressing, or offers the action that helps next.
 */
import { useTranslation } from 'react-i18next'
import { Done } from '../../../components/setup/Done.tsx'
import { modelsStage } from '../../../components/setup/modelsStage.ts'
import type { useMeetingSound, useMicrophone } from '../../../components/setup/usePermissions.ts'
import { isWindows } from '../../../lib/browser/platform.ts'
import { fixedFailureText } from '../../../lib/errors/fixedFailure.ts'
import { say } from '../../../lib/speech.ts'
import { useAppActions, useAppState } from '../../../state/useApp.ts'
import { Row } from '../Row.tsx'

const useTexts = () => useTranslation('settings', { keyPrefix: 'recording' }).t

/**
 * Maps a stage's description to the end of a key under `model`. `as const` keeps the literal
 * types, so the keys stay checkable.
 */
const MODEL_LINES = {
  desc: 'subIdle',
  error: 'subError',
  searchDownloading: 'subSearchDownloading',
  searchLater: 'subSearchLater',
  allReady: 'subReady',
} as const

/**
 * The texts spoken after a check, by its outcome. The drawn row picks its own texts, so a new
 * outcome has to be added in both places.
 */
const VERDICTS = {
  granted: 'status.granted',
  denied: 'systemAudio.subNotGranted',
  unknown: 'systemAudio.subUnknown',
} as const

function Action({ text, run }: { text: string; run: () => void }) {
  // The wrapper keeps the click event from reaching `run`, whose functions would otherwise get it
  // as their first argument.
  return (
    <button type="button" className="btn sm" onClick={() => run()}>
      {text}
    </button>
  )
}

export function MicrophoneRow({ granted, request }: ReturnType<typeof useMicrophone>) {
  const t = useTexts()
  const refusal = isWindows() ? 'mic.subNotGrantedWin' : 'mic.subNotGranted'

  // On Windows a refusal comes with a button that runs `request`; elsewhere it is stated in plain
  // text, with no action.
  return (
    <Row title={t('mic.label')} sub={t(granted ? 'mic.subGranted' : refusal)}>
      {granted && <Done>{t('status.granted')}</Done>}
      {!granted && isWindows() && <Action text={t('mic.openSettings')} run={request} />}
      {!granted && !isWindows() && <span className="muted">{t('status.notGranted')}</span>}
    </Row>
  )
}

export function MeetingSoundRow(props: ReturnType<typeof useMeetingSound>) {
  const { verdict, check, openSettings } = props
  const t = useTexts()
  const { t: recordingText } = useTranslation('recording')
  const title = t('systemAudio.label')

  async function tellAccess() {
    const access = await check()
    // Uses the answer just returned, because `verdict` in this closure still belongs to the render
    // in which the button was pressed. An empty answer is not spoken.
    if (access) say(t(VERDICTS[access]))
  }

  // After a refusal the system never asks again, so only its settings can help.
  if (verdict === 'denied') {
    return (
      <Row title={title} sub={t('systemAudio.subNotGranted')}>
        <Action text={recordingText('micAccess.openSystem')} run={openSettings} />
      </Row>
    )
  }
  // 'denied' has already returned, so 'granted' gets the mark and the rest get the check button.
  return (
    <Row
      title={title}
      sub={t(`systemAudio.${verdict === 'unknown' ? 'subUnknown' : 'subGranted'}`)}
    >
      {verdict === 'granted' ? (
        <Done>{t('status.granted')}</Done>
      ) : (
        <Action text={t('systemAudio.check')} run={tellAccess} />
      )}
    </Row>
  )
}

export function ModelsRow() {
  const t = useTexts()
  const { startModelDownload, retryEmbeddingDownload } = useAppActions()
  const status = useAppState((state) => state.modelStatus)
  const stage = modelsStage(status)
  // Holds a text only for a failed download whose message has a fixed wording. Anything falsy lets
  // the row fall back to the stage's own description.
  const failure = stage.shows === 'retry' && status.message && fixedFailureText(status.message)

  function indicator() {
    switch (stage.shows) {
      case 'ready':
        return <Done>{t('model.ready')}</Done>
      case 'progress':
        return <span className="mono muted">{stage.percent}%</span>
      // The search model has its own action; the default case below starts the general model
      // download.
      case 'searchDownload':
        return <Action text={t('model.download')} run={retryEmbeddingDownload} />
      // The remaining values, 'retry' among them, double as translation keys, so a new stage that
      // lands here needs a text under `model`.
      default:
        return <Action text={t(`model.${stage.shows}`)} run={startModelDownload} />
    }
  }

  return (
    <Row title={t('model.label')} sub={failure || t(`model.${MODEL_LINES[stage.description]}`)}>
      {indicator()}
    </Row>
  )
}
