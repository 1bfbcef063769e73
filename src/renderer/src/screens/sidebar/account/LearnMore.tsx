/*
 * A menu entry with a submenu of contacts and the website, opened by hover, click or keyboard. A
 * single `phase` drives it: in 'closing' the submenu is still shown and a timer decides whether it
 * goes. While the guide is at one of the two support steps, neither a click on the trigger nor the
 * pointer's leaving closes it. A choice goes to `onChoose` as a link target, and the parent does
 * the opening.
 */
import { classNames, Icon } from '@kelo/ui'
import { type KeyboardEvent, type Ref, useEffect, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { useTranslation } from 'react-i18next'
import { CONTACT_TARGETS } from '../../../../../shared/externalTargets.ts'
import { MenuItem } from '../../../components/menus/MenuItem.tsx'
import { focusMenu, moveMenuFocus } from '../../../components/menus/menuFocus.ts'
import { useEscape } from '../../../components/overlay/dismissal.ts'
import { currentLocale } from '../../../i18n/i18n.ts'
import { siteLink } from '../../../lib/browser/siteLink.ts'
import { useAppActions, useAppState } from '../../../state/useApp.ts'

/** Time for the pointer to cross the gap between the popover and the submenu. */
const CLOSE_DELAY_MS = 150
const OPENING_KEYS = ['ArrowRight', 'Enter', ' ']

/**
 * The opening of the submenu, by any means, is the guided step's press. While guided it has to
 * outlast the click that follows a hover, and the pointer's way to the step's own button.
 */
function useGuidance(moreOpen: boolean): boolean {
  const { pressCoach } = useAppActions()
  const atTrigger = useAppState((state) => state.coach === 'support-more')
  const atContacts = useAppState((state) => state.coach === 'support-contacts')
  // An effect on the state catches hover, click and keys alike, and also a submenu that was open
  // before the step began. The press moves the guide on, which makes `atTrigger` false and
  // prevents a second one.
  useEffect(() => {
    if (atTrigger && moreOpen) pressCoach('support-more')
  }, [atTrigger, moreOpen, pressCoach])
  // Both steps count, because the press moves the guide from the first to the second while the
  // submenu has to stay.
  return atTrigger || atContacts
}

interface LearnMoreProps {
  onChoose: (externalTarget: string) => void
}

export function LearnMore({ onChoose }: LearnMoreProps) {
  const { t } = useTranslation('sidebar')
  const trigger = useRef<HTMLButtonElement>(null)
  const menu = useRef<HTMLDivElement>(null)
  // 'closing' counts as open for everything drawn. Leaving changes only 'open', so a submenu that
  // a click has closed stays closed.
  const [phase, setPhase] = useState<'closed' | 'open' | 'closing'>('closed')
  const moreOpen = phase !== 'closed'
  const guided = useGuidance(moreOpen)

  // A return of the pointer after 100 ms sets 'open', and the cleanup then cancels the timer. The
  // next absence gets the full 150 ms again.
  useEffect(() => {
    if (phase !== 'closing') return
    const timer = setTimeout(() => setPhase('closed'), CLOSE_DELAY_MS)
    return () => clearTimeout(timer)
  }, [phase])

  // The focus moves first, while the submenu still exists. Removing the focused item would drop
  // the focus to the page.
  function stepOut() {
    trigger.current?.focus()
    setPhase('closed')
  }

  function handleTriggerKey(event: KeyboardEvent) {
    if (!OPENING_KEYS.includes(event.key)) return
    // Without this, Enter or the space bar would also click the button and close the submenu that
    // it has just opened.
    event.preventDefault()
    // `flushSync` renders the submenu before the next line. With an ordinary update `menu.current`
    // would still be null there and nothing would get the focus.
    flushSync(() => setPhase('open'))
    if (menu.current) focusMenu(menu.current)
  }

  // Listens on the wrapper, so it hears the trigger and the submenu's items. While the submenu is
  // closed the key passes on untouched; otherwise it is stopped here, so that no handler further
  // up acts on it.
  function handleAreaKey(event: KeyboardEvent) {
    if (event.key !== 'ArrowLeft' || !moreOpen) return
    event.preventDefault()
    event.stopPropagation()
    stepOut()
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only listens for the controls inside it
    <div
      className="learn-more"
      onMouseEnter={() => setPhase('open')}
      onMouseLeave={() => setPhase((last) => (last === 'open' && !guided ? 'closing' : last))}
      onKeyDown={handleAreaKey}
    >
      <button
        ref={trigger}
        type="button"
        className={classNames('menu-item', moreOpen && 'hl')}
        data-coach="support-more"
        aria-haspopup="menu"
        aria-expanded={moreOpen}
        onClick={() => setPhase(moreOpen && !guided ? 'closed' : 'open')}
        onKeyDown={handleTriggerKey}
      >
        <Icon name="info" size={16} />
        <span className="menu-label">{t('menu.learnMore')}</span>
        <Icon name="chevronRight" size={14} />
      </button>
      {moreOpen && <Submenu ref={menu} onChoose={onChoose} onEscape={stepOut} />}
    </div>
  )
}

/**
 * The `ref` has to reach the menu element itself, as `LearnMore` hands that element to
 * `focusMenu`.
 */
interface SubmenuProps extends LearnMoreProps {
  ref: Ref<HTMLDivElement>
  onEscape: () => void
}

/**
 * Mounted only while the submenu is shown, so its Escape handler exists just as long and returns
 * the focus to the trigger. The two contacts share a wrapper that the guide can point at, and the
 * website's link is built at the moment of choice, in the language then current.
 */
function Submenu({ ref, onChoose, onEscape }: SubmenuProps) {
  const { t } = useTranslation('sidebar')
  const { support, partnership } = CONTACT_TARGETS
  useEscape(onEscape)

  return (
    <div
      ref={ref}
      role="menu"
      className="popup learn-more-menu"
      aria-label={t('menu.learnMore')}
      onKeyDown={moveMenuFocus}
    >
      <div data-coach="support-contacts">
        <MenuItem icon="help" label={t('menu.support')} onSelect={() => onChoose(support)} />
        <MenuItem
          icon="users"
          label={t('menu.partnership')}
          onSelect={() => onChoose(partnership)}
        />
      </div>
      <MenuItem
        icon="external"
        label={t('menu.website')}
        onSelect={() => onChoose(siteLink('/', currentLocale()))}
      />
    </div>
  )
}
