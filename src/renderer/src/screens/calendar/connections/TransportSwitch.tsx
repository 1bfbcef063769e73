/*
 * A two-way choice between the connection methods, built from buttons that act as radios. The
 * parent holds the value: a click reports the wanted transport, and the marking moves only when
 * `value` comes back changed.
 */
import type { KeyboardEvent } from 'react'
import { useTranslation } from 'react-i18next'
import type { Transport } from './connectForm.ts'

const TRANSPORTS: Transport[] = ['ics', 'caldav']

interface TransportSwitchProps {
  value: Transport
  disabled: boolean
  onChange: (transport: Transport) => void
}

/** With two methods, every arrow key leads to the other one. */
function chooseOther(event: KeyboardEvent) {
  if (!event.key.startsWith('Arrow')) return
  // Keeps the arrow key from scrolling the page.
  event.preventDefault()
  // With `ics` chosen this finds the `caldav` button. Only the chosen radio can be reached by Tab,
  // so focus has to be moved along with the choice; the click then runs `onChange`.
  const other = event.currentTarget.querySelector<HTMLElement>('[aria-checked="false"]')
  other?.focus()
  other?.click()
}

export function TransportSwitch({ value, disabled, onChange }: TransportSwitchProps) {
  const { t } = useTranslation('calendar', { keyPrefix: 'connections.form' })

  return (
    <div
      role="radiogroup"
      className="segmented"
      aria-label={t('transport')}
      onKeyDown={chooseOther}
    >
      {TRANSPORTS.map((transport) => (
        // biome-ignore lint/a11y/useSemanticElements: the segmented control is made of buttons.
        <button
          key={transport}
          type="button"
          role="radio"
          aria-checked={transport === value}
          tabIndex={transport === value ? 0 : -1}
          disabled={disabled}
          onClick={() => onChange(transport)}
        >
          {t(transport)}
        </button>
      ))}
    </div>
  )
}
