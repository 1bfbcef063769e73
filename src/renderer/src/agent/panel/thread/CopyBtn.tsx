import { classNames, Icon } from '@kelo/ui'
import { createContext, type ReactNode, use, useId, useMemo } from 'react'
import { useTranslation } from 'react-i18next'
import { tipLabel } from '../../../components/tooltip/tip.ts'
import { copyText } from '../../../lib/browser/copyText.ts'
import { useSaid } from '../../../lib/speech.ts'
import { useFeedback } from '../../../lib/useFeedback.ts'

const MarkContext = createContext<ReturnType<typeof useFeedback<string>>>([null, () => {}])

/** Of the copy buttons inside, only the one that was pressed last shows that it has copied. */
export function CopyMark({ children }: { children: ReactNode }) {
  const [markedId, mark] = useFeedback<string>()
  // A fresh pair at every delta of an answer would draw all the buttons again.
  const value = useMemo(() => [markedId, mark] as const, [markedId])
  return <MarkContext value={value}>{children}</MarkContext>
}

export function CopyBtn({ text }: { text: string }) {
  const { t } = useTranslation('agentPanel')
  const [markedId, mark] = use(MarkContext)
  const buttonId = useId()
  const copied = markedId === buttonId
  useSaid(copied && t('copied'))

  async function copy(): Promise<void> {
    if (await copyText(text)) mark(buttonId)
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
