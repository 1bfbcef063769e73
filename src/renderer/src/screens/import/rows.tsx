/*
 * Lays out the rows of the import form, each a label beside one control. The switch and project
 * rows are controlled: they hold no state, show `value` and hand the next one to `onChange`.
 */
import { Icon, Toggle } from '@kelo/ui'
import type { ReactNode } from 'react'
import { Select } from '../../components/select/Select.tsx'
import { useAppState } from '../../state/useApp.ts'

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

/**
 * Ignores whatever the toggle passes and reports the opposite of the current `value`.
 */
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
  // A project that is not in the store yet goes first, so that the select has an option for its
  // value: "C" with A and B known gives C, A, B.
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
