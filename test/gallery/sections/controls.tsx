/*
 * Shows the larger controls that are driven by their owner: tag editor and filter, steppers,
 * progress cards and a panel resizer. Each group keeps the current value in its own state, passes
 * it down and stores what the control sends back. Some events are also reported, so a test can see
 * what the control told its owner.
 */
import { Resizer } from '@kelo/ui'
import { useState } from 'react'
import { ProgressCard } from '../../../src/renderer/src/components/progress/ProgressCard.tsx'
import { DurationStepper } from '../../../src/renderer/src/components/steppers/DurationStepper.tsx'
import { ParticipantStepper } from '../../../src/renderer/src/components/steppers/ParticipantStepper.tsx'
import { TagEditor } from '../../../src/renderer/src/components/tags/TagEditor.tsx'
import { TagFilter } from '../../../src/renderer/src/components/tags/TagFilter.tsx'
import { AppContext } from '../../../src/renderer/src/state/useApp.ts'
import { aMeeting } from '../../support/builders.ts'
import { report } from '../report.ts'
import { appWith, Specimen, sample } from '../specimen.tsx'

/**
 * Mixes Latin and Cyrillic tags, and 'Roadmap' keeps its capital letter.
 */
const ALL_TAGS =
  'work бюджет дизайн найм релиз продажи Roadmap ретро клиенты поддержка аналитика юристы'.split(
    ' ',
  )
/**
 * Built once for the module, so the context value stays the same object when Tags renders again.
 * Its single meeting carries the whole tag list.
 */
const app = appWith({ meetings: [aMeeting({ tags: ALL_TAGS })] })

function Tags() {
  const [tags, setTags] = useState<readonly string[]>(['work', 'бюджет'])
  // Lower case, unlike 'Roadmap' in the list above, so the filter starts with a selection that
  // differs from its tag in case.
  const [selected, setSelected] = useState(['roadmap'])
  return (
    <>
      <Specimen title="Tag editor">
        <AppContext value={app}>
          <TagEditor
            tags={tags}
            onTagClick={(tag) => report('tag click', tag)}
            onChange={(change) => {
              // The editor hands over a function from old tags to new ones, not a list. It is run
              // here for the report and again by React in setTags, so it must be free of side
              // effects.
              report('tags', change(tags))
              setTags(change)
            }}
          />
        </AppContext>
      </Specimen>
      <Specimen title="Tag filter">
        <TagFilter allTags={ALL_TAGS} selected={selected} onChange={setSelected} />
        <TagEditor tags={[...selected, 'согласование бюджета на следующий год']} />
      </Specimen>
    </>
  )
}

function Steppers() {
  // With the start at 14:00 local time, 90 minutes lead to 15:30.
  const [minutes, setMinutes] = useState(90)
  // Null means that no number has been set; the stepper gets a separate label for the automatic
  // case.
  const [count, setCount] = useState<number | null>(null)
  return (
    <Specimen title="Steppers">
      <ParticipantStepper
        value={count}
        onChange={setCount}
        autoLabel={sample('Авто', 'Auto')}
        decrementAriaLabel="Fewer"
        incrementAriaLabel="More"
        countAriaLabel="Participants"
      />
      <DurationStepper
        value={minutes}
        onChange={setMinutes}
        startMs={new Date(2026, 0, 5, 14).getTime()}
      />
    </Specimen>
  )
}

/**
 * The three cards cover a known share with a queue, an error with a retry, and a card with neither
 * progress nor action.
 */
function Progress() {
  const onClick = () => report('progress action')
  return (
    <Specimen title="Progress" column>
      <div className="gallery-grid">
        <ProgressCard
          label={sample(
            'Планёрка по переезду офиса · Распознаём речь',
            'Office move weekly sync · Transcribing',
          )}
          progress={42.5}
          queuedCount={1}
          queuedLabel="Standup"
          action={{ icon: 'x', label: 'Cancel', onClick }}
        />
        <ProgressCard
          label={sample('Не удалось скачать модель', 'The model did not download')}
          error
          action={{ icon: 'refresh', label: 'Retry', onClick }}
        />
        <ProgressCard icon="sparkle" label={sample('Готовим итоги…', 'Writing the summary…')} />
      </div>
    </Specimen>
  )
}

function Panel() {
  // Starts between the limits of 300 and 500. Only keyboard resizing changes the width; a drag is
  // reported and leaves the card as it is. The automatic left margin holds the card to the right,
  // so its left edge, where the handle is, moves with the width.
  const [width, setWidth] = useState(380)
  return (
    <Specimen title="Resizer">
      <div className="card" style={{ position: 'relative', width, height: 64, marginLeft: 'auto' }}>
        <Resizer
          side="left"
          label="Panel width"
          value={width}
          min={300}
          max={500}
          onKeyboardResize={setWidth}
          onResize={(x) => report('resize', x)}
          onDragEnd={() => report('drag end')}
        />
      </div>
    </Specimen>
  )
}

export function Section() {
  return (
    <>
      <Tags />
      <Steppers />
      <Progress />
      <Panel />
    </>
  )
}
