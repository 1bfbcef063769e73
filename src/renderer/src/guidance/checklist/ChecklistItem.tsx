/*
 * Draws one first step: a button that marks or unmarks it, its texts, and a link that has the
 * coach show it. The record step puts a notice in place of the link until the models are ready.
 * Once a step is done, neither is drawn. Done and locked are read from the app state, so the row
 * holds no state that could disagree with it.
 */
import { classNames, Icon } from '@kelo/ui'
import { useId } from 'react'
import { useTranslation } from 'react-i18next'
import { isItemDone, isItemLocked } from '../../state/firstSteps/items.ts'
import type { FirstStepKey } from '../../state/firstSteps/sequences.ts'
import { useAppActions, useAppState } from '../../state/useApp.ts'

function ModelNotice() {
  const { t } = useTranslation('sidebar')
  // Rounds to a whole percent, so 41.6 reads as 42. Null means that no download is running, and is
  // tested with `===` because 0 is a real percentage.
  const pct = useAppState(({ modelStatus }) =>
    modelStatus.state === 'downloading' ? Math.round(modelStatus.progress) : null,
  )

  return (
    <p className="first-steps-notice">
      {pct === null ? t('firstSteps.modelNotReady') : t('firstSteps.modelDownloading', { pct })}
    </p>
  )
}

export function ChecklistItem({ item }: { item: FirstStepKey }) {
  const { t } = useTranslation('sidebar')
  const { setFirstStepMarked, showCoach, track } = useAppActions()
  const done = useAppState((state) => isItemDone(state, item))
  const locked = useAppState((state) => isItemLocked(state, item))
  // The model matters to the record step alone; for the other steps this stays false and the link
  // remains.
  const lacksModel = useAppState((state) => item === 'record' && !state.modelsReady)
  const titleId = useId()

  function show() {
    track('first_steps_show_clicked', { item })
    showCoach(item)
  }

  return (
    <li className={classNames('first-steps-item', done && 'done')}>
      <button
        type="button"
        className="first-steps-check"
        aria-label={t(done ? 'firstSteps.unmark' : 'firstSteps.mark')}
        aria-describedby={titleId}
        aria-pressed={done}
        disabled={locked}
        onClick={() => setFirstStepMarked(item, !done)}
      >
        {done && <Icon name="check" size={11} />}
      </button>
      <div>
        <p id={titleId} className="first-steps-item-title">
          {t(`firstSteps.items.${item}.title`)}
        </p>
        <p className="first-steps-desc">{t(`firstSteps.items.${item}.desc`)}</p>
        {!done && lacksModel && <ModelNotice />}
        {!done && !lacksModel && (
          <button type="button" className="link-btn" aria-describedby={titleId} onClick={show}>
            {t('firstSteps.show')}
          </button>
        )}
      </div>
    </li>
  )
}
