/*
 * Draws two rows of share settings: one switches a piece of content on or off, the other picks the
 * mail client. Both are controlled: the value comes in through props and a change goes out through
 * `onChange`, so a row shows something new only once its parent passes it back.
 */
import { SHARE_MAIL_CLIENTS, type ShareMailClient } from '@kelo/shared-types'
import { Icon, type IconName, Toggle } from '@kelo/ui'
import { shareMailClientSchema } from '@kelo/validation'
import { useTranslation } from 'react-i18next'
import { Select } from '../../components/select/Select.tsx'

interface ContentRowProps {
  icon: IconName
  label: string
  hint?: string
  /**
   * False disables the toggle, which still shows `on` as it was passed.
   */
  available: boolean
  on: boolean
  onChange: (on: boolean) => void
}

export function ContentRow({ icon, label, hint, available, on, onChange }: ContentRowProps) {
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the toggle is a button, which a label can name
    <label className="share-setting">
      <Icon name={icon} size={16} />
      <span className="share-setting-name">
        {label} {hint && <small>{hint}</small>}
      </span>
      <Toggle on={on} disabled={!available} set={() => onChange(!on)} />
    </label>
  )
}

interface ClientRowProps {
  client: ShareMailClient
  onChange: (client: ShareMailClient) => void
}

/**
 * The chosen value goes through the schema before `onChange`, so each client in the list has to be
 * one that the schema accepts, and needs a `client.<value>` translation.
 */
export function ClientRow({ client, onChange }: ClientRowProps) {
  const { t } = useTranslation('share')
  return (
    <div className="share-setting">
      <Icon name="mail" size={16} />
      <span className="share-setting-name">{t('mail')}</span>
      <Select
        className="chip"
        align="end"
        ariaLabel={t('mail')}
        options={SHARE_MAIL_CLIENTS.map((value) => ({ value, label: t(`client.${value}`) }))}
        value={client}
        onChange={(value) => onChange(shareMailClientSchema.parse(value))}
      />
    </div>
  )
}
