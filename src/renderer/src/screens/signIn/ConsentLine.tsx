/*
 * Renders the consent checkbox with a sentence that links to two legal documents. The parent holds
 * the answer and gets each change through the callback.
 */
import { PROD_WEB_BASE_URL } from '@kelo/shared-types'
import { Checkbox } from '@kelo/ui'
import { useId } from 'react'
import { useTranslation } from 'react-i18next'
import { openExternal } from '../../state/window/openExternal.ts'

interface ConsentLineProps {
  given: boolean
  onChange: (given: boolean) => void
}

// An anchor, because a button cannot wrap with the sentence around it.
function DocumentLink({ path, children }: { path: string; children: string }) {
  return (
    <a
      href={PROD_WEB_BASE_URL + path}
      onClick={(event) => {
        // Keeps the app's own window from navigating to the href; the document is opened through
        // openExternal instead, which takes the path alone.
        event.preventDefault()
        openExternal(path)
      }}
    >
      {children}
    </a>
  )
}

export function ConsentLine({ given, onChange }: ConsentLineProps) {
  const { t } = useTranslation('login')
  const id = useId()
  // The label takes in the whole sentence, so a click on its plain text toggles the box.
  return (
    <label className="choice sign-in-consent" htmlFor={id}>
      <Checkbox id={id} checked={given} onChange={(event) => onChange(event.target.checked)} />
      <span>
        {t('consent.prefix')}
        <DocumentLink path="/legal/terms">{t('consent.termsLink')}</DocumentLink>
        {t('consent.middle')}
        <DocumentLink path="/legal/consent">{t('consent.consentLink')}</DocumentLink>
        {t('consent.suffix')}
      </span>
    </label>
  )
}
