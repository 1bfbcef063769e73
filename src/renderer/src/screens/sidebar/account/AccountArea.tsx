import { FirstStepsChecklist } from '../../../guidance/checklist/FirstStepsChecklist.tsx'
import { useAppActions, useAppState } from '../../../state/useApp.ts'
import type { SectionProps } from '../shape.ts'
import { AccountPopover } from './AccountPopover.tsx'
import { AccountRow } from './AccountRow.tsx'
import { UpdatePill } from './UpdatePill.tsx'
import { WhatsNewModal } from './WhatsNewModal.tsx'
import './account.css'

export function AccountArea({ shape, onNavigate }: SectionProps) {
  const accountOpen = useAppState((state) => state.accountOpen)
  const whatsNewOpen = useAppState((state) => state.whatsNewOpen)
  const { closeWhatsNew } = useAppActions()

  return (
    <div className="account-area">
      {!shape.collapsed && <UpdatePill />}
      <FirstStepsChecklist
        modeCollapsed={shape.modeCollapsed}
        compact={shape.compact}
        onNavigate={onNavigate}
      />
      <AccountRow open={accountOpen} inRail={shape.modeCollapsed} />
      {/* After the row, so that Tab leads from the one into the other. */}
      {accountOpen && <AccountPopover />}
      {whatsNewOpen && <WhatsNewModal onClose={closeWhatsNew} />}
    </div>
  )
}
