/*
 * Draws the row that opens the account menu. Its texts are chosen together for one of three cases,
 * a guest, a signed-in user without a connection and a signed-in user, so that title, subline,
 * hint and accessible name fit each other. In the rail the hint appears as a tooltip.
 */
import { classNames, Icon } from '@kelo/ui'
import { useTranslation } from 'react-i18next'
import { tip, tipIfClipped } from '../../../components/tooltip/tip.ts'
import { useAppActions, useAppState } from '../../../state/useApp.ts'

interface AccountRowProps {
  open: boolean
  inRail: boolean
}

/**
 * The guest is handled first, so `offline` counts only for someone signed in. For the user 'Анна'
 * the title is 'Анна' and the rail's hint 'Анна · аккаунт'. Offline the title serves as the hint
 * too, and the user's name is left out.
 */
function useRowTexts(): { title: string; subline?: string; railHint: string; name: string } {
  const { t } = useTranslation('sidebar')
  const signedIn = useAppState((state) => state.signedIn)
  const offline = useAppState((state) => state.offlineSignedIn)
  const userName = useAppState((state) => state.user.name)

  if (!signedIn) {
    return {
      title: t('account.guest'),
      subline: t('menu.signIn'),
      railHint: t('account.guestTitle'),
      name: t('account.guestMenuAria'),
    }
  }
  const title = offline ? t('account.offlineTitle') : userName
  const subline = offline ? t('account.offlineLine') : undefined
  const railHint = offline ? title : t('account.accountTitle', { name: userName })
  return { title, subline, railHint, name: t('account.accountAria') }
}

/**
 * The click only ever opens. Closing is left to the popover, and `open` merely sets the highlight
 * and `aria-expanded`. Because of `aria-label`, a screen reader announces `name` in place of the
 * visible lines.
 */
export function AccountRow({ open, inRail }: AccountRowProps) {
  const { openAccount } = useAppActions()
  const { title, subline, railHint, name } = useRowTexts()

  return (
    <button
      type="button"
      className={classNames('list-row account-row', open && 'on')}
      data-coach="account"
      aria-label={name}
      aria-expanded={open}
      {...(inRail && tip(railHint, { side: 'right' }))}
      onClick={openAccount}
    >
      <span className="account-tile">
        <Icon name="user" size={16} />
      </span>
      <span className="account-lines sidebar-fades">
        <span className="ellipsis">{title}</span>
        {subline && (
          <span className="sidebar-subline ellipsis" {...(!inRail && tipIfClipped(subline))}>
            {subline}
          </span>
        )}
      </span>
      <span className="account-chevron sidebar-fades">
        <Icon name="chevronDown" size={14} />
      </span>
    </button>
  )
}
