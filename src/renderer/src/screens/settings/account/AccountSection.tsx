/*
 * Builds the account screen around one value, `auth`. With an account it shows the profile and a
 * group for password, log-out and deletion; without one the guest view stands in for the profile
 * and that group is absent. Language, theme and the About rows do not depend on it.
 */
import { Icon } from '@kelo/ui'
import { useTranslation } from 'react-i18next'
import { useAppActions, useAppState } from '../../../state/useApp.ts'
import { Row, RowGroup } from '../Row.tsx'
import { About } from './About.tsx'
import { LanguageRow, ThemeRow } from './Appearance.tsx'
import { DeletionRow } from './DeletionRow.tsx'
import { PasswordRow } from './PasswordRow.tsx'
import { NoProfile, Profile } from './Profile.tsx'
import './account.css'

export function AccountSection() {
  const { t } = useTranslation('settings', { keyPrefix: 'account.logout' })
  const { logout } = useAppActions()
  // When this becomes empty, the password and deletion rows unmount and lose their local state.
  const auth = useAppState((state) => state.auth)

  return (
    <>
      <RowGroup>{auth ? <Profile account={auth} /> : <NoProfile />}</RowGroup>
      <RowGroup>
        <LanguageRow />
        <ThemeRow />
      </RowGroup>
      {auth && (
        <RowGroup>
          <PasswordRow />
          <Row title={t('label')}>
            <button type="button" className="btn sm destructive" onClick={logout}>
              <Icon name="logout" size={14} />
              {t('action')}
            </button>
          </Row>
          <DeletionRow />
        </RowGroup>
      )}
      <About />
    </>
  )
}
