/*
 * Lists the speakers an utterance can be given to, followed by items for a new speaker and for
 * joining the previous utterance. Each choice goes straight to a callback of the owner, which also
 * has to remove the menu. FixedMenu supplies placement, focus and dismissal.
 */
import type { Speaker } from '@kelo/shared-types'
import { useTranslation } from 'react-i18next'
import { FixedMenu, type FixedMenuProps } from './FixedMenu.tsx'
import { MenuItem } from './MenuItem.tsx'

interface SpeakerMenuProps extends Pick<FixedMenuProps, 'anchor' | 'onClose'> {
  trigger?: Element | null
  speakers: readonly Speaker[]
  /**
   * Marks the checked item, which also gets the focus when the menu opens.
   */
  currentId: string
  /**
   * When false, the item stays visible but disabled, with the reason beneath it.
   */
  canGlue: boolean
  /** Why no speaker can be added; null when one can. */
  createDisabledReason: string | null
  /**
   * The current speaker's item is not disabled, so this may also get currentId.
   */
  onPick: (speakerId: string) => void
  onCreate: () => void
  onGlue: () => void
}

/** Gives one utterance to another speaker, to a new one, or to the utterance before it. */
export function SpeakerMenu(props: SpeakerMenuProps) {
  const { anchor, trigger, speakers, currentId, canGlue, createDisabledReason, onClose } = props
  const { t } = useTranslation('meetingDetail')
  return (
    <FixedMenu
      anchor={anchor}
      ignore={trigger}
      label={t('speakerMenu.changeSpeaker')}
      onClose={onClose}
    >
      {speakers.map(({ id, name, color }) => (
        <MenuItem
          key={id}
          label={name}
          dotColor={color}
          checked={id === currentId}
          onSelect={() => props.onPick(id)}
        />
      ))}
      <hr className="menu-sep" />
      <MenuItem
        icon="plus"
        label={t('speakerMenu.newSpeaker')}
        disabledReason={createDisabledReason}
        onSelect={props.onCreate}
      />
      <MenuItem
        label={t('speakerMenu.glueWithPrevious')}
        disabledReason={canGlue ? null : t('speakerMenu.glueDisabledFirst')}
        onSelect={props.onGlue}
      />
    </FixedMenu>
  )
}
