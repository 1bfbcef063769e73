import { classNames } from '@kelo/ui'
import { type KeyboardEvent, useEffect, useRef } from 'react'
import { afterPress } from '../../lib/browser/presses.ts'
import { useEscape } from '../overlay/dismissal.ts'
import { isLeft, useRemoval } from './leaving.ts'

interface InlineFieldProps {
  label: string
  initial?: string
  placeholder?: string
  maxLength?: number
  readOnly?: boolean
  className?: string
  /** What becomes of the typed text when the user leaves the field. */
  onLeave: 'commit' | 'discard'
  onCommit: (typed: string) => void
  /** After a key, the owner gives the focus back to the control that the field replaced. */
  onClose: (how: { byKey: boolean }) => void
}

/** A text field that stands in for a label during one edit. Enter commits and Escape discards. */
export function InlineField(props: InlineFieldProps) {
  const { label, initial, placeholder, className, onLeave, onCommit, onClose } = props
  const field = useRef<HTMLInputElement>(null)
  // The field loses the focus as it closes, and that must not end the edit a second time.
  const ended = useRef(false)

  useEffect(() => {
    field.current?.focus()
    field.current?.select()
  }, [])

  function end(outcome: 'commit' | 'discard', how: { byKey: boolean }) {
    if (ended.current || !field.current) return
    ended.current = true
    if (outcome === 'commit') onCommit(field.current.value)
    if (how.byKey) onClose(how)
    else afterPress(() => onClose(how))
  }

  useEscape(() => end('discard', { byKey: true }))
  useRemoval(() => {
    const typed = field.current?.value !== field.current?.defaultValue
    if (typed && onLeave === 'commit') end(onLeave, { byKey: false })
  })

  function handleKey(event: KeyboardEvent) {
    if (event.nativeEvent.isComposing || event.key !== 'Enter') return
    // Or Enter would go on to press the control that takes the focus.
    event.preventDefault()
    end('commit', { byKey: true })
  }

  return (
    <input
      ref={field}
      className={classNames('input', className)}
      aria-label={label}
      placeholder={placeholder}
      defaultValue={initial}
      maxLength={props.maxLength}
      readOnly={props.readOnly}
      onKeyDown={handleKey}
      onBlur={(event) => isLeft(event) && end(onLeave, { byKey: false })}
    />
  )
}

/** For the control that a field replaces, which can take the focus only once it is drawn again. */
export function useFocusReturn() {
  const wanted = useRef(false)
  return {
    ref(control: HTMLElement | null) {
      if (!control || !wanted.current) return
      wanted.current = false
      control.focus()
    },
    after({ byKey }: { byKey: boolean }) {
      wanted.current = byKey
    },
  }
}
