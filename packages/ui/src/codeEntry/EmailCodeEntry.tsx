/*
 * Holds the digits of a code, reports the code once no box is empty, and offers a resend button
 * with a countdown. An edit from CodeBoxes is stored and tested for completeness in one step, and
 * Enter reaches the same test through the form's submit. The owner does the checking and steers
 * the rest by props: `checking` locks the boxes, `error` or `info` fills the status line, and a
 * changed `clearKey` starts the entry afresh.
 */
import { type RefObject, useEffect, useRef, useState } from 'react'
import { BUSY_BUTTON } from '../primitives/busyButton.ts'
import { CodeBoxes, type CodeBoxesLabels } from './CodeBoxes.tsx'
import { formatCountdown, useWait } from './countdown.ts'
import { type Digits, emptyCode } from './digits.ts'

export interface EmailCodeLabels extends CodeBoxesLabels {
  checking: string
  resend: string
  resendIn: (countdown: string) => string
  resendBusy: string
  spamHint: string
}

interface EmailCodeEntryProps {
  labels: EmailCodeLabels
  /** May be called again for the same code; the owner ignores it while a check is in flight. */
  onComplete: (code: string) => void
  checking?: boolean
  error?: string | null
  invalid?: boolean
  info?: string | null
  /** Every change empties the boxes and focuses the first. */
  clearKey?: unknown
  onResend: () => void
  resending?: boolean
  /**
   * A point in time on the same clock as `now`, in milliseconds. Null means that there is no wait.
   */
  resendAvailableAt: number | null
  firstInputRef?: RefObject<HTMLInputElement | null>
  now?: () => number
}

/** Six boxes for an e-mailed code, which submit themselves once they are all filled. */
export function EmailCodeEntry({
  labels,
  onComplete,
  checking = false,
  error,
  invalid = false,
  info,
  clearKey,
  onResend,
  resending = false,
  resendAvailableAt,
  firstInputRef,
  now = Date.now,
}: EmailCodeEntryProps) {
  const [digits, setDigits] = useState(emptyCode)
  const ownFirstRef = useRef<HTMLInputElement>(null)
  const firstRef = firstInputRef ?? ownFirstRef
  const wait = useWait(resendAvailableAt, now)

  // Starts with the first key, so that mounting neither clears the boxes nor takes the focus.
  const clearedFor = useRef(clearKey)
  useEffect(() => {
    // The effect also runs when only firstRef changes, and that must not wipe what has been typed.
    if (Object.is(clearedFor.current, clearKey)) return
    clearedFor.current = clearKey
    setDigits(emptyCode())
    firstRef.current?.focus()
  }, [clearKey, firstRef])

  // Takes the code as an argument because `digits` still holds the old boxes right after
  // setDigits. A box with "0" counts as filled, since it is a text and not a number.
  function submitIfFull(code: Digits) {
    if (code.every(Boolean)) onComplete(code.join(''))
  }

  // A check under way hides the error of the previous attempt, and an error hides the info. Only
  // the error is marked as an alert.
  function status() {
    if (checking) return labels.checking
    if (!error) return info
    return (
      <span className="verify-error" role="alert">
        {error}
      </span>
    )
  }

  function resendText() {
    // A resend under way wins over the countdown, so its label stays even if a new wait has
    // already begun.
    if (resending) return labels.resendBusy
    return wait > 0 ? labels.resendIn(formatCountdown(wait)) : labels.resend
  }

  return (
    <>
      <form
        className="verify-form"
        noValidate
        onSubmit={(event) => {
          event.preventDefault()
          submitIfFull(digits)
        }}
      >
        <CodeBoxes
          digits={digits}
          firstRef={firstRef}
          readOnly={checking}
          invalid={invalid}
          labels={labels}
          onChange={(next) => {
            setDigits(next)
            submitIfFull(next)
          }}
        />
        <div className="verify-status" role="status" aria-live="polite">
          {status()}
        </div>
      </form>
      <button
        type="button"
        className="verify-resend"
        disabled={wait > 0 || checking}
        onClick={() => onResend()}
        {...(resending && BUSY_BUTTON)}
      >
        {resendText()}
      </button>
      <p className="verify-spam">{labels.spamHint}</p>
    </>
  )
}
