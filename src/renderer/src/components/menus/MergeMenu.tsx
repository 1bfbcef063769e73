/*
 * Offers to merge a speaker into another one through a menu of two levels that share a single
 * FixedMenu. Choosing a target reports its id; closing the menu is left to the owner.
 */
import type { Speaker } from '@kelo/shared-types'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { FixedMenu, type FixedMenuProps } from './FixedMenu.tsx'
import { MenuItem } from './MenuItem.tsx'

interface MergeMenuProps extends Pick<FixedMenuProps, 'anchor' | 'onClose'> {
  trigger: Element | null
  speakerName: string
  /**
   * With an empty list the second level has no items, and the focus falls to the menu itself.
   */
  targets: readonly Speaker[]
  onPick: (targetId: string) => void
}

/** The menu of a speaker's chip. Its one item opens, in place, the speakers to merge into. */
export function MergeMenu({
  anchor,
  trigger,
  speakerName,
  targets,
  onPick,
  onClose,
}: MergeMenuProps) {
  const { t } = useTranslation('meetingDetail')
  // Doubles as the focusKey: the item just pressed disappears with its level, so the menu must be
  // placed and focused again.
  const [level, setLevel] = useState<'root' | 'targets'>('root')
  return (
    <FixedMenu
      anchor={anchor}
      ignore={trigger}
      label={t('speakerMenu.chipActions', { name: speakerName })}
      focusKey={level}
      onClose={onClose}
    >
      {level === 'root' ? (
        <MenuItem
          opensMenu
          label={t('speakerMenu.mergeInto')}
          onSelect={() => setLevel('targets')}
        />
      ) : (
        targets.map(({ id, name, color }) => (
          <MenuItem key={id} label={name} dotColor={color} onSelect={() => onPick(id)} />
        ))
      )}
    </FixedMenu>
  )
}
