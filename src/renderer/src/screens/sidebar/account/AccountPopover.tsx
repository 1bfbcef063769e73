/*
 * Shows the account menu, whose items depend on whether someone is signed in and has confirmed
 * their address. Choosing an item closes the menu and then runs its action, except for the theme
 * item, which leaves the menu open. A click on the backdrop, Escape and `useScreenBeneath` all
 * lead to the same `closeAccount`.
 */
import { classNames, Icon, type IconName } from '@kelo/ui'
import type { ComponentProps } from 'react'
import { useTranslation } from 'react-i18next'
import { useEscape, useScreenBeneath } from '../../../components/overlay/dismissal.ts'
import { useAppActions, useAppState } from '../../../state/useApp.ts'
import { openExternal } from '../../../state/window/openExternal.ts'
import { LearnMore } from './LearnMore.tsx'

interface ItemProps extends Omit<ComponentProps<'button'>, 'type'> {
  icon: IconName
}

/**
 * The remaining button props are passed on, so an item can carry `onClick` and `data-coach`. A
 * class given by the caller is added to `menu-item` and does not replace it.
 */
function Item({ icon, className, children, ...button }: ItemProps) {
  return (
    <button type="button" className={classNames('menu-item', className)} {...button}>
      <Icon name={icon} size={16} />
      {children}
    </button>
  )
}

export function AccountPopover({ onWhatsNew }: { onWhatsNew: () => void }) {
  const { t } = useTranslation(['sidebar', 'whatsNew'])
  const actions = useAppActions()
  const signedIn = useAppState((state) => state.signedIn)
  // Compared with false on purpose: without an account the value is undefined, and a guest must
  // not be asked to confirm an address.
  const unverified = useAppState((state) => state.auth?.emailVerified === false)
  // In the dark theme the icon is the sun, which a click leads to, while the label takes its text
  // from `menu.themeDark`.
  const dark = useAppState((state) => state.resolvedTheme === 'dark')

  // The menu closes first, so a dialog that `act` opens finds it already closed. The result of
  // `act` is ignored, and a promise is not awaited.
  function closeAnd(act: () => unknown) {
    actions.closeAccount()
    act()
  }

  useEscape(actions.closeAccount)
  useScreenBeneath(actions.closeAccount)

  return (
    <>
      <div className="menu-backdrop account-backdrop" aria-hidden onClick={actions.closeAccount} />
      <div className="popup account-popover" data-focus-heir=".account-row">
        {unverified && (
          <Item icon="mail" onClick={() => closeAnd(actions.openVerifyEmail)}>
            {t('menu.confirmEmail')}
          </Item>
        )}
        <Item
          icon="settings"
          data-coach="templates-settings"
          onClick={() => closeAnd(() => actions.openSettings('account'))}
        >
          {t('menu.settings')}
        </Item>
        <Item icon={dark ? 'sun' : 'moon'} onClick={actions.toggleTheme}>
          {t('menu.themeLabel', { mode: t(dark ? 'menu.themeDark' : 'menu.themeLight') })}
        </Item>
        <Item icon="changelog" onClick={() => closeAnd(onWhatsNew)}>
          {t('whatsNew:menuItem')}
        </Item>
        <LearnMore onChoose={(target) => closeAnd(() => openExternal(target))} />
        <hr className="menu-sep" />
        {signedIn ? (
          <Item icon="logout" className="danger" onClick={() => closeAnd(actions.logout)}>
            {t('menu.logout')}
          </Item>
        ) : (
          <Item icon="user" onClick={() => closeAnd(actions.requestSignIn)}>
            {t('menu.signIn')}
          </Item>
        )}
      </div>
    </>
  )
}
