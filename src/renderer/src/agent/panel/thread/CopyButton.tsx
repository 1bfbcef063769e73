/*
 * Copies a text on a click and marks the button for a moment. `CopyMark` holds the one mark and
 * its timer, and the buttons below it read and set that mark through the context.
 */
import { classNames, Icon } from '@kelo/ui'
import { createContext, type ReactNode, use, useEffect, useId, useMemo, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { tipLabel } from '../../../components/tooltip/tip.ts'
import { copyText } from '../../../lib/copyText.ts'

const COPIED_MARK_MS = 1500

/**
 * An object, so that a second press of the same button makes a new value and starts the time
 * again; an equal string would change nothing.
 */
type Mark = { buttonId: string } | null

/**
 * Outside a `CopyMark` a button still copies, but shows no mark.
 */
const MarkContext = createContext({ mark: null as Mark, setMark: (_mark: Mark) => {} })

/** Of the copy buttons inside, only the one that was pressed last shows that it has copied. */
export function CopyMark({ children }: { children: ReactNode }) {
  const [mark, setMark] = useState<Mark>(null)
  useEffect(() => {
    if (!mark) return
    const timer = setTimeout(() => setMark(null), COPIED_MARK_MS)
    // A press 1000 ms after the last one cancels the old timer, so the mark goes at 2500 ms and
    // not at 1500.
    return () => clearTimeout(timer)
  }, [mark])

  const value = useMemo(() => ({ mark, setMark }), [mark])
  return <MarkContext value={value}>{children}</MarkContext>
}

export function CopyButton({ text }: { text: string }) {
  const { t } = useTranslation('agentPanel')
  const { mark, setMark } = use(MarkContext)
  const buttonId = useId()
  const copied = mark?.buttonId === buttonId

  async function copy(): Promise<void> {
    if (await copyText(text)) setMark({ buttonId })
  }

  return (
    <button
      type="button"
      className={classNames('icon-btn', copied && 'copied')}
      {...tipLabel(t(copied ? 'copied' : 'copy'))}
      onClick={copy}
    >
      <Icon name={copied ? 'check' : 'copy'} size={13} />
    </button>
  )
}
