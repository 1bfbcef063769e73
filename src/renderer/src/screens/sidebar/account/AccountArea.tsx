import { useRef, useState } from 'react'
import { useAppState } from '../../../state/useApp.ts'
import type { SidebarShape } from '../shape.ts'
import { AccountPopover } from './AccountPopover.tsx'
import { AccountRow } from './AccountRow.tsx'
import { UpdatePill } from './UpdatePill.tsx'
import { WhatsNewModal } from './WhatsNewModal.tsx'
import './account.css'

export function AccountArea({ shape }: { shape: SidebarShape }) {
  const accountOpen = useAppState((state) => state.accountOpen)
  const [whatsNewOpen, setWhatsNewOpen] = useState(false)
  const row = useRef<HTMLButtonElement>(null)

  return (
    <div className="account-area">
      {!shape.collapsed && <UpdatePill />}
      <AccountRow ref={row} open={accountOpen} inRail={shape.modeCollapsed} />
      {/* After the row, so that Tab leads from the one into the other. */}
      {accountOpen && <AccountPopover row={row} onWhatsNew={() => setWhatsNewOpen(true)} />}
      {whatsNewOpen && <WhatsNewModal triggerRef={row} onClose={() => setWhatsNewOpen(false)} />}
    </div>
  )
}
