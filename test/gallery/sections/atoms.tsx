/*
 * Lays out the small building blocks side by side: buttons, labels, choices, form fields and
 * surfaces. Components from the UI library stand next to plain elements that get their look from
 * shared class names alone, so a change in the styles shows up here directly. Each group renders
 * independently and takes its texts from `sample` in two languages. Only the two toggles keep
 * React state; the other inputs hold their own value in the DOM or do not react.
 */
import { Button, Checkbox, CloseButton, Icon, Toggle } from '@kelo/ui'
import { useState } from 'react'
import { tipLabel } from '../../../src/renderer/src/components/tooltip/tip.ts'
import { Specimen, sample } from '../specimen.tsx'

/**
 * Each look is appended to `btn`, so the empty string shows the bare class. Any look containing
 * 'primary' also gets the check icon: 'primary', 'primary sm' and 'primary lg'. The look doubles
 * as the React key, so a repeated entry would clash.
 */
function Buttons() {
  // One word for the whole group, so the buttons differ by look and not by length. The icon-only
  // buttons have no text of their own and receive it through the props that `tipLabel` returns.
  const save = sample('Сохранить', 'Save')
  return (
    <Specimen title="Buttons">
      {['primary', '', 'ink', 'danger', 'ghost', 'sm', 'primary sm', 'primary lg'].map((look) => (
        <button key={look} type="button" className={`btn ${look}`}>
          {look.includes('primary') && <Icon name="check" size={15} />} {save}
        </button>
      ))}
      <Button fullWidth={false} busy>
        <span className="spinner" /> {save}
      </Button>
      <button type="button" className="link-btn">
        {save}
      </button>
      <button type="button" className="icon-btn" {...tipLabel(save)}>
        <Icon name="download" size={16} />
      </button>
      <button type="button" className="icon-btn md" {...tipLabel(save)}>
        <Icon name="download" size={18} />
      </button>
      <CloseButton aria-label={sample('Закрыть', 'Close')} />
    </Specimen>
  )
}

/**
 * A chip appears with and without `on`, and the badge looks start with an empty string for the
 * bare `badge` class. As with the buttons, the look is the key and must stay unique.
 */
function Labels() {
  return (
    <Specimen title="Labels">
      <button type="button" className="chip">
        <Icon name="folder" size={14} /> {sample('Проект', 'Project')}
      </button>
      <button type="button" className="chip on">
        {sample('Все встречи', 'All meetings')}
      </button>
      <span className="tag">{sample('бюджет', 'budget')}</span>
      {['', 'brass', 'sage', 'danger'].map((look) => (
        <span key={look} className={`badge ${look}`}>
          {sample('Статус', 'Status')}
        </span>
      ))}
      <span className="av">{sample('АК', 'AK')}</span>
      <span className="dot" />
    </Specimen>
  )
}

function Choices() {
  // One flag drives both toggles in opposite directions, so both states are visible at any time.
  // At first First is off and Second is on; a click on either one swaps them.
  const [on, setOn] = useState(false)
  // The labels serve as keys in the three lists below, so they must differ from one another in
  // each language.
  const choices = [
    sample('Итоги', 'Summary'),
    sample('Транскрипт', 'Transcript'),
    sample('Заметки', 'Notes'),
  ]
  // Index 0 is the chosen one in the radios, the segmented control and the tabs. The radios are
  // uncontrolled and share the name "choice", so the browser moves the selection between them. The
  // segmented buttons and tabs have no click handler and stay on the first entry.
  return (
    <Specimen title="Choices">
      <Toggle on={on} set={() => setOn(!on)} label="First" />
      <Toggle on={!on} set={() => setOn(!on)} label="Second" />
      <Checkbox aria-label="Unticked" />
      <Checkbox aria-label="Ticked" defaultChecked />
      {choices.map((choice, index) => (
        <label key={choice} className="choice">
          <input type="radio" className="radio" name="choice" defaultChecked={index === 0} />{' '}
          {choice}
        </label>
      ))}
      <div className="segmented">
        {choices.map((choice, index) => (
          <button key={choice} type="button" aria-pressed={index === 0}>
            {choice}
          </button>
        ))}
      </div>
      <div className="tabs" role="tablist" style={{ width: '100%' }}>
        {choices.map((choice, index) => (
          <button key={choice} type="button" role="tab" aria-selected={index === 0}>
            {choice}
          </button>
        ))}
      </div>
    </Specimen>
  )
}

/**
 * The inputs use defaultValue or a placeholder, so they can be typed into without state or a
 * change handler here.
 */
function Fields() {
  // Three forms of a field: with a hint, with an icon, and with an error. In the search field the
  // `input` class sits on the wrapping span, which lets the icon share the frame with a bare
  // input. The bare `aria-invalid` is rendered as "true". Each label wraps its input, which ties
  // the two together without an id.
  return (
    <Specimen title="Fields" column>
      <div className="gallery-grid">
        <label className="field">
          <span className="field-label">{sample('Название', 'Title')}</span>
          <input className="input" defaultValue={sample('Планёрка', 'Weekly sync')} />
          <span className="set-hint">
            {sample('Его можно изменить позже', 'You can change it later')}
          </span>
        </label>
        <label className="field">
          <span className="field-label">{sample('Поиск', 'Search')}</span>
          <span className="input">
            <Icon name="search" size={16} />
            <input placeholder={sample('Найти встречу', 'Find a meeting')} />
          </span>
        </label>
        <label className="field">
          <span className="field-label">{sample('Адрес', 'Address')}</span>
          <input className="input" aria-invalid defaultValue="calendar.example" />
          <span className="set-hint set-hint--error set-hint--icon" role="alert">
            <span className="set-hint-icon" aria-hidden>
              <Icon name="alert" size={16} />
            </span>
            {sample(
              'Сервер не отвечает. Проверьте адрес и подключение к сети.',
              'The server does not answer. Check the address and your connection.',
            )}
          </span>
        </label>
      </div>
    </Specimen>
  )
}

function Surfaces() {
  // Deliberately one sentence for several places: the list row puts it in an `ellipsis` span,
  // while the notices and the empty state give it room as ordinary text.
  const text = sample(
    'Аудио и транскрипты не покидают это устройство.',
    'Audio and transcripts never leave this device.',
  )
  // The bar's fill is just an inner div whose width is the share done, here 60%. The empty look in
  // the notice list again stands for the bare class.
  return (
    <Specimen title="Surfaces" column>
      <div className="gallery-grid">
        <div className="card specimen-column" style={{ padding: 12, gap: 4 }}>
          <button type="button" className="list-row on">
            <Icon name="mic" size={16} /> {sample('Встречи', 'Meetings')}
          </button>
          <button type="button" className="list-row">
            <Icon name="calendar" size={16} /> <span className="ellipsis">{text}</span>
          </button>
          <div className="bar" style={{ margin: 12 }}>
            <div style={{ width: '60%' }} />
          </div>
        </div>
        <div className="specimen-column">
          {['', 'sage', 'danger'].map((look) => (
            <div key={look} className={`notice ${look}`}>
              <Icon name="info" size={16} /> {text}
            </div>
          ))}
        </div>
        <div className="empty-state" style={{ paddingBlock: 0 }}>
          <span className="big-ic">
            <Icon name="mic" size={26} />
          </span>
          <h2>{sample('Пока пусто', 'Nothing here yet')}</h2>
          <p>{text}</p>
          <button type="button" className="btn primary">
            {sample('Начать запись', 'Start recording')}
          </button>
        </div>
      </div>
    </Specimen>
  )
}

export function Section() {
  return (
    <>
      <Buttons />
      <Labels />
      <Choices />
      <Fields />
      <Surfaces />
    </>
  )
}
