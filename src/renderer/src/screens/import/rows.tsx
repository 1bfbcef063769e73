import { Icon, Toggle } from '@kelo/ui'
import { MEETING_TITLE_MAX } from '@kelo/validation'
import type { ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { Select } from '../../components/select/Select.tsx'
import { tipIfClipped } from '../../components/tooltip/tip.ts'
import type { ImportPrefill } from '../../state/imports/preflight.ts'
import { useAppState } from '../../state/useApp.ts'
import { formatEventDayAndRange } from '../calendar/formatEventDayAndRange.ts'

interface FieldRowProps<Value> {
  label: string
  value: Value
  onChange: (value: Value) => void
}

export function Row({ label, children }: { label: string; children: ReactNode }) {
  return (
    <div className="preflight-row">
      <span>{label}</span>
      {children}
    </div>
  )
}

export function TitleRow(
  props: FieldRowProps<string> & { ariaLabel: string; placeholder: string },
) {
  return (
    <Row label={props.label}>
      <input
        className="input"
        value={props.value}
        maxLength={MEETING_TITLE_MAX}
        placeholder={props.placeholder}
        aria-label={props.ariaLabel}
        onChange={(event) => props.onChange(event.target.value)}
      />
    </Row>
  )
}

export function SwitchRow({ label, value, onChange }: FieldRowProps<boolean>) {
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the toggle is a button, which a label can name
    <label className="preflight-row">
      <span>{label}</span>
      <Toggle on={value} set={() => onChange(!value)} />
    </label>
  )
}

export function ProjectRow({ label, value, onChange }: FieldRowProps<string>) {
  const known = useAppState((state) => state.projectNames)
  const names = known.includes(value) ? known : [value, ...known]

  return (
    <Row label={label}>
      <Select
        className="chip"
        align="end"
        icon={<Icon name="folder" size={14} />}
        ariaLabel={label}
        options={names.map((name) => ({ value: name, label: name }))}
        value={value}
        onChange={onChange}
      />
    </Row>
  )
}

export function EventRow({ prefill }: { prefill: ImportPrefill }) {
  const { t, i18n } = useTranslation('importAndModels', { keyPrefix: 'eventLink' })
  const when = formatEventDayAndRange(prefill.startedAtMs, prefill.durationMin, i18n.language)
  const text = t('value', { title: prefill.eventTitle, ...when })

  return (
    <Row label={t('label')}>
      <span className="muted ellipsis" {...tipIfClipped(text)}>
        {text}
      </span>
    </Row>
  )
}
