/*
 * Lets the user set the title, the project and the transcription choices of the current recording.
 * Nothing is held locally: each control shows the store's value and sends every change straight to
 * an action, so there is no draft to save or lose when the layout changes around it.
 */
import { Icon, Toggle } from '@kelo/ui'
import { MEETING_TITLE_MAX } from '@kelo/validation'
import { useTranslation } from 'react-i18next'
import { Select } from '../../components/select/Select.tsx'
import { ParticipantStepper } from '../../components/steppers/ParticipantStepper.tsx'
import { useAppActions, useAppState } from '../../state/useApp.ts'
import './recordingOptions.css'

/** The choices that belong to this one recording. */
export function RecordingOptions() {
  const { t } = useTranslation('recording')
  const app = useAppActions()
  const projectNames = useAppState((state) => state.projectNames)
  // Takes the whole recording object, so a value that changes every second has no place in it:
  // these options would be redrawn at each tick, which Recording.test.tsx rules out.
  const { title, project, transcribeOnStop, participantCount } = useAppState(
    (state) => state.recording,
  )

  // The project row is a plain div, so its Select needs the label passed to it as well. The toggle
  // sends the opposite of the value drawn, not an argument of its own. Turning transcription off
  // makes the participant stepper inert, out of reach of both pointer and keyboard, but leaves the
  // chosen count in the store for when it is turned on again.
  return (
    <div className="rec-options card">
      <label className="rec-option">
        {t('titleLabel')}
        <input
          className="input"
          value={title}
          maxLength={MEETING_TITLE_MAX}
          placeholder={t('titlePlaceholder')}
          aria-label={t('titleAriaLabel')}
          onChange={(event) => app.setRecordingTitle(event.target.value)}
        />
      </label>
      <div className="rec-option">
        {t('projectLabel')}
        <Select
          className="chip"
          align="end"
          icon={<Icon name="folder" size={14} />}
          ariaLabel={t('projectLabel')}
          options={projectNames.map((name) => ({ value: name, label: name }))}
          value={project}
          onChange={app.setRecordingProject}
        />
      </div>
      {/* biome-ignore lint/a11y/noLabelWithoutControl: the toggle is a button, which a label can name */}
      <label className="rec-option">
        {t('transcribeOnStopLabel')}
        <Toggle on={transcribeOnStop} set={() => app.setTranscribeOnStop(!transcribeOnStop)} />
      </label>
      <div className="rec-option-fold" inert={!transcribeOnStop}>
        <div className="rec-option">
          {t('participantsLabel')}
          <ParticipantStepper
            value={participantCount}
            onChange={app.setParticipantCount}
            autoLabel={t('participantsAuto')}
            decrementAriaLabel={t('participantsMinusAriaLabel')}
            countAriaLabel={t('participantsCountAriaLabel')}
            incrementAriaLabel={t('participantsPlusAriaLabel')}
          />
        </div>
      </div>
    </div>
  )
}
