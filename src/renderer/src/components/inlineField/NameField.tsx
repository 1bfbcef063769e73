import { type FocusEvent, type KeyboardEvent, useLayoutEffect, useRef, useState } from 'react'
import { isLeft, useRemoval } from './leaving.ts'

interface NameFieldProps {
  label: string
  initial?: string
  placeholder?: string
  maxLength: number
  /** Gets a trimmed name that differs from the initial one, and answers whether it was taken. */
  onSubmit: (name: string) => Promise<boolean>
  /** With the name now in force. After a key, the owner gives the focus a new place. */
  onClose: (name: string, how: { byKey: boolean }) => void
}

/** Enter and leaving submit, Escape cancels. A refused name stays in the field, with the focus. */
export function NameField({ label, initial = '', onSubmit, onClose, ...input }: NameFieldProps) {
  const field = useRef<HTMLInputElement>(null)
  const [typed, setTyped] = useState(initial)
  const [busy, setBusy] = useState(false)
  // Being removed costs the field its focus, and must not submit it again. Nor does a user who gives
  // up on a refused name: leaving is armed again only by typing.
  const submitsOnLeave = useRef(true)

  // Any later, an Escape could come in between, and would close the dialog around the field.
  useLayoutEffect(() => {
    if (!busy) field.current?.focus()
  }, [busy])

  async function end(name: string, how: { byKey: boolean }) {
    submitsOnLeave.current = false
    if (name === '' || name === initial) return onClose(initial, how)
    setBusy(true)
    if (await onSubmit(name)) onClose(name, how)
    else setBusy(false)
  }

  function leave() {
    if (submitsOnLeave.current) void end(typed.trim(), { byKey: false })
  }

  function handleBlur(event: FocusEvent<HTMLInputElement>) {
    if (!isLeft(event)) return
    if (submitsOnLeave.current || busy) leave()
    else onClose(initial, { byKey: false })
  }
  useRemoval(() => typed !== initial && leave())

  function handleKey(event: KeyboardEvent) {
    if (event.nativeEvent.isComposing || (event.key !== 'Enter' && event.key !== 'Escape')) return
    event.preventDefault()
    event.stopPropagation()
    if (!busy) void end(event.key === 'Enter' ? typed.trim() : initial, { byKey: true })
  }

  return (
    <input
      {...input}
      ref={field}
      className="input"
      aria-label={label}
      value={typed}
      readOnly={busy}
      onChange={(event) => {
        submitsOnLeave.current = true
        setTyped(event.target.value)
      }}
      onKeyDown={handleKey}
      onBlur={handleBlur}
    />
  )
}
