/*
 * Shows the progress through the first steps as a card in the sidebar, or as a ring when the
 * sidebar is collapsed. The exported component reads the app state and builds one card, with
 * either the steps or, once they are all done, links to further topics. In collapsed mode it hands
 * that card to the ring's button, which expands the sidebar or, in a narrow window, opens the card
 * in a popover. Links and steps both lead to the coach through `showCoach`.
 */
import { Icon, type IconName } from '@kelo/ui'
import { type MouseEvent, type ReactNode, useId, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { AnchoredPopover } from '../../components/overlay/AnchoredPopover.tsx'
import { tip } from '../../components/tooltip/tip.ts'
import { allFirstStepsDone, firstStepsOpen } from '../../state/firstSteps/items.ts'
import {
  COMPLETION_LINKS,
  FIRST_STEP_KEYS,
  type LinkChainKey,
} from '../../state/firstSteps/sequences.ts'
import { useAppActions, useAppState } from '../../state/useApp.ts'
import { ChecklistItem } from './ChecklistItem.tsx'
import { ProgressRing, useProgress } from './ProgressRing.tsx'
import './checklist.css'

/**
 * The `Record` type demands an icon for each link key, so adding a key without one fails the type
 * check.
 */
const LINK_ICON: Record<LinkChainKey, IconName> = {
  templates: 'layout',
  search: 'search',
  import: 'upload',
  calendar: 'calendar',
}

interface RailButtonProps {
  /** The window is too narrow for the sidebar to open, so the card comes out beside the ring. */
  compact: boolean
  children: ReactNode
}

function RailButton({ compact, children }: RailButtonProps) {
  const { t } = useTranslation('sidebar')
  const { setSidebarMode } = useAppActions()
  // A coach that is present but hidden does not count, so the card can be opened again while the
  // guidance is out of sight.
  const guided = useAppState(({ coach, coachHidden }) => coach !== null && !coachHidden)
  // The clicked button doubles as the open state: null means closed, an element means open and
  // tells the popover where to attach.
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  const close = () => setAnchor(null)
  // Sets state during render, which React answers by rendering again before it goes on to the
  // children, so a card that must go is not painted once more. It goes when the coach starts
  // guiding or the window is no longer narrow. The test for `anchor` is what stops this from
  // looping.
  if (anchor && (guided || !compact)) close()

  function open({ currentTarget }: MouseEvent<HTMLElement>) {
    // A second click on the ring closes the card. `currentTarget` is the button itself, even when
    // the click lands on the ring drawn inside it.
    if (compact) setAnchor(anchor ? null : currentTarget)
    else setSidebarMode('expanded')
  }

  return (
    <>
      <button
        type="button"
        className="list-row first-steps-rail"
        data-focus-heir=".first-steps-head"
        aria-expanded={anchor !== null}
        {...tip(t('firstSteps.ringLabel', useProgress()), { side: 'right' })}
        onClick={open}
      >
        <ProgressRing />
      </button>
      {anchor && (
        <AnchoredPopover
          anchor={anchor}
          ariaLabel={t('firstSteps.title')}
          className="first-steps-popover"
          onClose={close}
        >
          {children}
        </AnchoredPopover>
      )}
    </>
  )
}

function CloseLink({
  event,
  label,
}: {
  /**
   * Two event names keep apart hiding the list with steps still open and closing the card after
   * completion.
   */
  event: 'first_steps_skipped' | 'first_steps_card_closed'
  label: string
}) {
  const { closeChecklist, track } = useAppActions()

  function close() {
    track(event)
    closeChecklist()
  }

  return (
    <button type="button" className="link-btn first-steps-close" onClick={close}>
      {label}
    </button>
  )
}

interface ItemsProps {
  folded: boolean
  onFold: (folded: boolean) => void
}

/**
 * Folding unmounts the list and the hide link, so `aria-controls` is dropped along with them and
 * does not point to an id that is not in the page. The visible title and count are hidden from
 * screen readers and add nothing to the button's name.
 */
function Items({ folded, onFold }: ItemsProps) {
  const { t } = useTranslation('sidebar')
  const listId = useId()

  return (
    <>
      <button
        type="button"
        className="first-steps-head"
        aria-expanded={!folded}
        aria-controls={folded ? undefined : listId}
        onClick={() => onFold(!folded)}
      >
        <ProgressRing />
        <span className="first-steps-title ellipsis" aria-hidden="true">
          {t('firstSteps.title')}
        </span>
        <span className="first-steps-count" aria-hidden="true">
          {t('firstSteps.count', useProgress())}
        </span>
        <Icon name={folded ? 'chevronRight' : 'chevronDown'} size={14} />
      </button>
      {!folded && (
        <>
          <ul id={listId} className="first-steps-list">
            {FIRST_STEP_KEYS.map((item) => (
              <ChecklistItem key={item} item={item} />
            ))}
          </ul>
          <CloseLink event="first_steps_skipped" label={t('firstSteps.hide')} />
        </>
      )}
    </>
  )
}

/**
 * The head is a plain `div` here, since there is nothing to fold. The links pass their own keys to
 * `showCoach`, the action that the steps use with theirs.
 */
function Completion() {
  const { t } = useTranslation('sidebar')
  const { showCoach } = useAppActions()

  return (
    <>
      <div className="first-steps-head">
        <ProgressRing />
        <span className="first-steps-title">{t('firstSteps.completed')}</span>
      </div>
      <p className="first-steps-desc first-steps-sub">{t('firstSteps.completedSub')}</p>
      <ul className="first-steps-list first-steps-links">
        {COMPLETION_LINKS.map((link) => (
          <li key={link}>
            <button type="button" className="first-steps-link" onClick={() => showCoach(link)}>
              <Icon name={LINK_ICON[link]} size={14} />
              {t(`firstSteps.links.${link}`)}
            </button>
          </li>
        ))}
      </ul>
      <CloseLink event="first_steps_card_closed" label={t('firstSteps.close')} />
    </>
  )
}

interface FirstStepsChecklistProps {
  /** The sidebar is a rail, with room for the ring alone. */
  modeCollapsed: boolean
  /** The window is too narrow for anything but the rail. */
  compact?: boolean
}

/** The sidebar's card for a new installation. It only points; the user does the steps. */
export function FirstStepsChecklist(props: FirstStepsChecklistProps) {
  const { modeCollapsed, compact = false } = props
  const { t } = useTranslation('sidebar')
  const open = useAppState(firstStepsOpen)
  const allDone = useAppState(allFirstStepsDone)
  // Kept here and not in `Items`, so a folded list stays folded when the sidebar collapses and
  // expands or the popover closes, which unmount `Items`.
  const [folded, setFolded] = useState(false)
  // This return has to stay below the hooks, because React needs the same hooks to run in the same
  // order on each render.
  if (!open) return null

  // Creating the element mounts nothing yet: in rail mode the contents mount when the popover
  // opens and go when it closes.
  const card = (
    <section className="first-steps" aria-label={t('firstSteps.title')}>
      {allDone ? <Completion /> : <Items folded={folded} onFold={setFolded} />}
    </section>
  )
  return modeCollapsed ? <RailButton compact={compact}>{card}</RailButton> : card
}
