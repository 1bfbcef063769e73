/*
 * Stacks the foot of the sidebar: the update pill, the first steps, the account row, and the menu
 * and news dialog when they are open. Whether the menu is open is app state, so actions elsewhere
 * can open or close it.
 */
import { useState } from 'react'
import { FirstStepsChecklist } from '../../../guidance/checklist/FirstStepsChecklist.tsx'
import { useAppState } from '../../../state/useApp.ts'
import type { SectionProps } from '../shape.ts'
import { AccountPopover } from './AccountPopover.tsx'
import { AccountRow } from './AccountRow.tsx'
import { UpdatePill } from './UpdatePill.tsx'
import { WhatsNewModal } from './WhatsNewModal.tsx'
import './account.css'

export function AccountArea({ shape }: SectionProps) {
  const accountOpen = useAppState((state) => state.accountOpen)
  // Kept here and not in the popover, which closes before it calls `onWhatsNew` and would take the
  // dialog with it.
  const [showsNews, setShowsNews] = useState(false)

  return (
    <div className="account-area">
      {!shape.collapsed && <UpdatePill />}
      <FirstStepsChecklist modeCollapsed={shape.modeCollapsed} compact={shape.compact} />
      <AccountRow open={accountOpen} inRail={shape.modeCollapsed} />
      {/* After the row, so that Tab leads from the one into the other. */}
      {accountOpen && <AccountPopover onWhatsNew={() => setShowsNews(true)} />}
      {showsNews && <WhatsNewModal onClose={() => setShowsNews(false)} />}
    </div>
  )
}
