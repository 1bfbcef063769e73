/*
 * Displays the basics that the other controls build on: type, colours, logos and icon tiles, the
 * icon set and rendered Markdown styles. It is a static page without state or reports. The colour
 * and icon grids are generated from lists, and the rest is written out by hand with the shared
 * class names.
 */
import { ICONS, Icon, type IconName, KeloAgentMark, KeloLogo } from '@kelo/ui'
import type { CSSProperties } from 'react'
import { Specimen, sample } from '../specimen.tsx'

/**
 * Names of CSS variables without the leading dashes: 'accent-soft' is painted as
 * `var(--accent-soft)`. The list spans two lines, so it is split on runs of whitespace; splitting
 * on a single space would leave a line break glued between 'accent' and 'accent-strong'.
 */
const COLOURS =
  `bg surface surface-2 surface-3 border border-strong faint muted text ink accent-soft accent
  accent-strong accent-fill accent-text accent-2-soft accent-2 accent-2-text danger-soft danger`.split(
    /\s+/,
  )

// Object.keys forgets the type of the keys.
const ICON_NAMES = Object.keys(ICONS) as IconName[]
/**
 * CSSProperties does not accept custom properties, so the type adds `--cell` by name. Both the
 * colour grid and the icon grid use this object.
 */
const SMALL_CELLS: CSSProperties & { '--cell': string } = { '--cell': '76px' }

/**
 * The swatches refer to variables and hold no colour values, so they show whatever the page's
 * styles define for the current theme. A name without a matching variable leaves its swatch
 * without a background. The icon grid follows the keys of ICONS, so an icon added there appears
 * here with no further change.
 */
export function Section() {
  // The Markdown sample is ready-made HTML inside the `md` class; no Markdown is parsed here, so
  // it shows the styles alone. The logo and the agent mark appear once at size 56 and once with
  // their default size.
  return (
    <>
      <Specimen title="Type" column>
        <h1>Планёрка по Roadmap 2026: релиз и Design Review</h1>
        <h2>{sample('Что обсуждали на встрече', 'What the meeting covered')}</h2>
        <h3>{sample('Решения и договорённости', 'Decisions and agreements')}</h3>
        <p>
          {sample('Записи остаются на этом устройстве.', 'Recordings stay on this device.')}{' '}
          <a href="#more">{sample('Подробнее', 'Learn more')}</a>{' '}
          <mark>{sample('бюджет', 'budget')}</mark>{' '}
          <span className="mono muted">14:05 · 1:02:37</span> <kbd>Ctrl+K</kbd>
        </p>
      </Specimen>
      <Specimen title="Colours" column>
        <div className="gallery-grid" style={SMALL_CELLS}>
          {COLOURS.map((name) => (
            <div key={name} className="gallery-swatch">
              <div style={{ background: `var(--${name})` }} />
              {name}
            </div>
          ))}
        </div>
      </Specimen>
      <Specimen title="Marks and tiles">
        <KeloLogo size={56} />
        <KeloLogo />
        <KeloAgentMark size={56} style={{ color: 'var(--accent)' }} />
        <KeloAgentMark />
        <span className="big-ic">
          <Icon name="mic" size={26} />
        </span>
        <span className="icon-tile">
          <Icon name="mail" size={24} />
        </span>
        <span className="ic sage">
          <Icon name="shield" size={18} />
        </span>
        <span className="ic danger">
          <Icon name="alert" size={18} />
        </span>
      </Specimen>
      <Specimen title="Icons" column>
        <div className="gallery-grid" style={SMALL_CELLS}>
          {ICON_NAMES.map((name) => (
            <div key={name} className="gallery-swatch">
              <Icon name={name} size={20} />
              <p className="muted">{name}</p>
            </div>
          ))}
        </div>
      </Specimen>
      <Specimen title="Markdown" column>
        <div className="md card" style={{ padding: 24 }}>
          <h2>{sample('Итоги', 'Summary')}</h2>
          <p>
            {sample('Релиз переносится на', 'The release moves to')}{' '}
            <strong>{sample('пятницу', 'Friday')}</strong>,{' '}
            <em>{sample('если пройдёт', 'provided it passes')}</em> <code>smoke-test</code>.
          </p>
          <ul>
            <li>{sample('Анна готовит смету', 'Anna prepares the estimate')}</li>
            <li>{sample('Борис пишет заказчику', 'Boris writes to the customer')}</li>
          </ul>
          <blockquote>
            {sample('Лучше позже, но без ошибок.', 'Better late than broken.')}
          </blockquote>
        </div>
      </Specimen>
    </>
  )
}
