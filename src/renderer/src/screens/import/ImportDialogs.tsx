/*
 * Swaps the import dialogs for a small card while the imports are put aside. Hiding them in an
 * Activity keeps their state, so the answers already entered are there again on resume; unmounting
 * them would lose the forms.
 */
import { Activity } from 'react'
import { useTranslation } from 'react-i18next'
import { FloatingCard } from '../../components/progress/FloatingCard.tsx'
import { ProgressCard } from '../../components/progress/ProgressCard.tsx'
import { useSaid } from '../../lib/speech.ts'
import { useAppActions, useAppState } from '../../state/useApp.ts'
import { ImportDialogHost } from './ImportDialog.tsx'
import { NoteImportDialog } from './NoteImportDialog.tsx'

/** The questions that come before an import, or the card that stands for them. */
export function ImportDialogs() {
  const isAside = useAppState((state) => state.importsAside)
  return (
    <>
      {isAside && <WaitingCard />}
      <Activity mode={isAside ? 'hidden' : 'visible'}>
        <ImportDialogHost />
        <NoteImportDialog />
      </Activity>
    </>
  )
}

function WaitingCard() {
  const { t } = useTranslation('importAndModels', { keyPrefix: 'importWaits' })
  const { resumeImports } = useAppActions()
  // The note's file goes first, as its dialog takes precedence over the medium's. With neither
  // file the text is undefined and no card is drawn.
  const name = useAppState((state) => (state.noteImportDialog ?? state.importDialog)?.name)
  const text = name && t('text', { name })
  useSaid(text)
  return (
    text && (
      <FloatingCard className="beside-jobs" style={{ cursor: 'pointer' }} onClick={resumeImports}>
        <ProgressCard
          label={text}
          action={{ icon: 'upload', label: t('resume'), onClick: resumeImports }}
        />
      </FloatingCard>
    )
  )
}
