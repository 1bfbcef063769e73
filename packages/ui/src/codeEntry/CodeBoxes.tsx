/*
 * Shows one input per digit and turns typing, erasing and pasting into edits of the whole code.
 * The functions from digits.ts work out an edit as new digits and a box to focus; `apply` passes
 * the digits to the owner and then moves the focus. The owner holds the digits, so a box shows a
 * change only when they come back as props.
 */
import { type KeyboardEvent, type Ref, useRef } from 'react'
import {
  CODE_LENGTH,
  type DigitEdit,
  type Digits,
  eraseWith,
  fillFrom,
  typeInto,
} from './digits.ts'

export interface CodeBoxesLabels {
  group: string
  digit: (boxNumber: number) => string
}

interface CodeBoxesProps {
  digits: Digits
  onChange: (digits: Digits) => void
  firstRef: Ref<HTMLInputElement>
  readOnly: boolean
  invalid: boolean
  labels: CodeBoxesLabels
}

const BOXES = Array.from({ length: CODE_LENGTH }, (_, box) => box)

export function CodeBoxes(props: CodeBoxesProps) {
  const { digits, onChange, firstRef, readOnly, invalid, labels } = props
  const group = useRef<HTMLDivElement>(null)

  function focusBox(box: number) {
    // An edit may point past the end and an arrow key before the start: 6 focuses box 5, and -1
    // focuses box 0.
    group.current?.querySelectorAll('input')[Math.min(CODE_LENGTH - 1, Math.max(0, box))]?.focus()
  }

  function apply(edit: DigitEdit | null) {
    // A null edit changes nothing, and since the inputs are controlled, React puts the old text
    // back into the box.
    if (!edit || readOnly) return
    onChange(edit.digits)
    focusBox(edit.focus)
  }

  function handleKey(event: KeyboardEvent<HTMLInputElement>, box: number) {
    const { key } = event
    // A form with several fields and no submit button does not submit on Enter by itself.
    if (key === 'Enter') event.currentTarget.form?.requestSubmit()
    else if (readOnly) return
    else if (key === 'Backspace' || key === 'Delete') apply(eraseWith(key, digits, box))
    else if (key === 'ArrowLeft') focusBox(box - 1)
    else if (key === 'ArrowRight') focusBox(box + 1)
    else return
    // Reached only by the keys handled above. It stops the browser from also erasing a character,
    // moving the caret or submitting by itself, while Tab and the digits have returned before this
    // and keep their default.
    event.preventDefault()
  }

  return (
    // biome-ignore lint/a11y/useSemanticElements: the boxes are one field, not a set with a legend
    <div ref={group} className="code-boxes" role="group" aria-label={labels.group}>
      {BOXES.map((box) => (
        <input
          key={box}
          ref={box === 0 ? firstRef : undefined}
          className="code-box"
          value={digits[box]}
          inputMode="numeric"
          autoComplete={box === 0 ? 'one-time-code' : 'off'}
          readOnly={readOnly}
          aria-label={labels.digit(box + 1)}
          aria-invalid={invalid}
          onFocus={(event) => event.target.select()}
          onKeyDown={(event) => handleKey(event, box)}
          onChange={(event) => apply(typeInto(digits, box, event.target.value))}
          onInput={({ currentTarget: { value } }) => {
            // A digit typed over itself is no change, yet the caret has to move on.
            if (value && value === digits[box]) focusBox(box + 1)
          }}
          onPaste={(event) => {
            // Otherwise the browser would insert the text as well, and a second edit would arrive
            // through onChange.
            event.preventDefault()
            apply(fillFrom(digits, box, event.clipboardData.getData('text/plain')))
          }}
        />
      ))}
    </div>
  )
}
