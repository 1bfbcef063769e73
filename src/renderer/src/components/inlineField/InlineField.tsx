import { classNames } from '@kelo/ui'
import { type KeyboardEvent, useEffect, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { afterPress } from '../../lib/browser/presses.ts'
import { useEscape } from '../overlay/dismissal.ts'
import { useFocusScope } from '../overlay/focus.ts'
import { isLeft, useRemoval } from './leaving.ts'

interface InlineFieldProps {
  label: string
  /** The name in force. Without one, a blank name is offered too. */
  initial?: string
  placeholder?: string
  maxLength: number
  className?: string
  /** The row around the name is known by it, and makes way for another as it is renamed. */
  inNamedRow?: boolean
  /** Leaving the field gives up what was typed. */
  discardOnLeave?: boolean
  /** Gets a trimmed name that differs from the initial one. Refused with `false`, it stays. */
  onCommit: (name: string) => unknown
  /** The field goes away, and gives the focus back if it still has it. */
  onClose: () => void
}

/**
 * A text field that stands in for a name during one edit. Enter and leaving commit, Escape discards.
 * What it stands in for is best hidden meanwhile, so that it is there to take the focus back.
 */
export function InlineField(props: InlineFieldProps) {
  const { label, initial, inNamedRow, className, discardOnLeave, onCommit, onClose, ...input } =
    props
  const field = useRef<HTMLInputElement>(null)
  const [typed, setTyped] = useState(initial ?? '')
  const [busy, setBusy] = useState(false)
  // Neither offered to the owner yet, nor given up.
  const isFresh = useRef(false)

  useFocusScope(field)
  useEffect(() => field.current?.select(), [])

  function close() {
    isFresh.current = false
    afterPress(onClose)
  }

  async function commit() {
    const name = typed.trim()
    if (name === initial || (initial && !name)) return close()
    isFresh.current = false
    setBusy(true)
    const stays = (await onCommit(name)) === false
    // Before it closes: a row that is still there was not renamed, and keeps the focus.
    flushSync(() => setBusy(false))
    if (!stays) return close()
    field.current?.focus()
  }

  function leave() {
    if (isFresh.current && !discardOnLeave) void commit()
    else if (!busy) close()
  }

  useEscape(() => busy || close())
  useRemoval(() => isFresh.current && leave())

  function handleKey(event: KeyboardEvent) {
    if (event.nativeEvent.isComposing || event.key !== 'Enter') return
    // Or Enter would go on to press the control that takes the focus.
    event.preventDefault()
    if (!busy) void commit()
  }

  return (
    <input
      {...input}
      ref={field}
      className={classNames('input', className)}
      aria-label={label}
      value={typed}
      readOnly={busy}
      data-discards={discardOnLeave}
      data-focus-heir={
        busy && inNamedRow ? `[data-named=${JSON.stringify(typed.trim())}]` : undefined
      }
      onChange={(event) => {
        isFresh.current = true
        setTyped(event.target.value)
      }}
      onKeyDown={handleKey}
      onBlur={(event) => isLeft(event) && leave()}
    />
  )
}
