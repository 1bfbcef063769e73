import { AnnouncementStrip } from '@kelo/ui'
import type { AnnouncementPublication } from '@kelo/validation'
import { createContext, type ReactNode, useContext, useLayoutEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { returnFocus } from '../lib/browser/focusKeeper.ts'
import { useSelection } from '../lib/useSelection.ts'
import { useAppActions, useAppState } from '../state/useApp.ts'
import { stripOf } from './board.ts'
import { CardDialog } from './CardDialog.tsx'
import { type AnnouncementLifecycle, createAnnouncementLifecycle } from './lifecycle.ts'
import { publicationKey, textsOf } from './publication.ts'
import { useSurroundings } from './useSurroundings.ts'
import './announcements.css'

const StripContext = createContext<ReactNode>(null)

/** Where a screen wants the strip, if there is one. */
export function AnnouncementStripSlot() {
  return useContext(StripContext)
}

/** Offers the strip to the screens inside it, and opens the card over them. */
export function Announcements({ children }: { children: ReactNode }) {
  // The web demo has no main process, and so no announcements.
  const [lifecycle] = useState(
    () => window.keloAnnouncements && createAnnouncementLifecycle(window.keloAnnouncements),
  )
  return lifecycle ? <Presenter lifecycle={lifecycle}>{children}</Presenter> : children
}

interface PresenterProps {
  lifecycle: AnnouncementLifecycle
  children: ReactNode
}

function Presenter({ lifecycle, children }: PresenterProps) {
  const { t, i18n } = useTranslation('common')
  const { go, openSettings } = useAppActions()
  const surroundings = useSurroundings()
  const shown = useSelection(lifecycle.store, (whole) => whole)

  // The session check goes first. A feed request would race it for the renewal of the tokens, with
  // a longer deadline, and would report a dead session as a sign-out.
  const authChecked = useAppState((state) => state.authChecked)
  useLayoutEffect(() => (authChecked ? lifecycle.start() : undefined), [lifecycle, authChecked])
  useLayoutEffect(() => lifecycle.surround(surroundings), [lifecycle, surroundings])

  /** An action puts the card away, but dismisses nothing. */
  function act({ content: { action } }: AnnouncementPublication): void {
    if (!action) return
    lifecycle.hideCard()
    if (action.kind === 'https') lifecycle.openLink(action.url)
    else if (action.kind === 'settings-account') openSettings('account')
    else go(action.kind)
  }

  const strip = surroundings.blocked ? null : stripOf(shown)
  const card = surroundings.blocked ? null : shown.card

  const stripElement = strip && (
    <AnnouncementStrip
      key={publicationKey(strip)}
      {...textsOf(strip, i18n.language)}
      className="announcement-strip"
      closeLabel={t('announcements.close')}
      onClose={() => void lifecycle.close(strip)}
      actionLabel={strip.content.action?.label}
      onAction={() => act(strip)}
      onFocus={returnFocus}
      exiting={strip === shown.leavingStrip}
      onExitComplete={lifecycle.endExit}
    />
  )

  return (
    <>
      <StripContext value={stripElement}>{children}</StripContext>
      {card && (
        <CardDialog
          key={publicationKey(card)}
          card={card}
          lifecycle={lifecycle}
          onAction={() => act(card)}
        />
      )}
    </>
  )
}
