import type { NoteType } from '@kelo/shared-types'
import { formatNoteTc, NOTE_TYPES } from '@kelo/validation'
import { type MouseEvent, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { useTranslation } from 'react-i18next'
import { isTyping } from '../../lib/browser/focusKeeper.ts'
import { FixedMenu } from '../menus/FixedMenu.tsx'
import { MenuItem } from '../menus/MenuItem.tsx'
import './noteWidgets.css'

interface NoteTypeChipProps {
  type?: NoteType | undefined
  /** The note's time, which tells its chip from those of the others. */
  atSec?: number | undefined
  /** Called only with a choice that differs from the current one. */
  onChange: (type: NoteType | undefined) => void
  disabled?: boolean
}

const CHOICES = ['none', ...NOTE_TYPES] as const
type Choice = (typeof CHOICES)[number]

const dotColor = (choice: Choice) => `var(--note-type-${choice})`

export function NoteTypeChip({ type, atSec, onChange, disabled }: NoteTypeChipProps) {
  const { t } = useTranslation('notes')
  const chip = useRef<HTMLButtonElement>(null)
  const [anchor, setAnchor] = useState<DOMRect | null>(null)
  const current = type ?? 'none'
  const label = t('typeChipAria', { type: t(`type.${current}`) })

  // Taking the focus can move the chip, as when an empty state above it goes. So the press leaves
  // the focus alone, or it would be released beside the chip, and the click measures afterwards. Who
  // is writing keeps it, and goes on once the type is chosen.
  function toggle({ currentTarget }: MouseEvent<HTMLElement>) {
    if (!isTyping()) flushSync(() => currentTarget.focus({ preventScroll: true }))
    setAnchor(anchor ? null : currentTarget.getBoundingClientRect())
  }

  function choose(choice: Choice) {
    setAnchor(null)
    if (choice !== current) onChange(choice === 'none' ? undefined : choice)
  }

  return (
    <>
      <button
        ref={chip}
        type="button"
        className="note-type-chip"
        disabled={disabled}
        aria-label={type ? label : t('typeNoneAria')}
        aria-description={
          atSec === undefined ? undefined : t('timeAria', { time: formatNoteTc(atSec) })
        }
        aria-haspopup="menu"
        aria-expanded={anchor !== null}
        onMouseDown={(press) => press.preventDefault()}
        onClick={toggle}
      >
        <span className="note-type-dot dot" style={{ background: dotColor(current) }} aria-hidden />
        {t(`type.${current}`)}
      </button>
      {anchor && (
        <FixedMenu
          anchor={anchor}
          ignore={chip.current}
          label={label}
          onClose={() => setAnchor(null)}
        >
          {CHOICES.map((choice) => (
            <MenuItem
              key={choice}
              label={t(`type.${choice}`)}
              dotColor={dotColor(choice)}
              checked={choice === current}
              onSelect={() => choose(choice)}
            />
          ))}
        </FixedMenu>
      )}
    </>
  )
}
