/*
 * Shows what floats above the page: selects, speaker and merge menus, and hints. A menu is opened
 * by an owner that remembers the clicked button, measures it and hands the menu its position and
 * callbacks. The same select, menu and hint appear again in a corner block.
 */
import type { Speaker } from '@kelo/shared-types'
import { Icon } from '@kelo/ui'
import { type ReactNode, useState } from 'react'
import type { FixedMenuProps } from '../../../src/renderer/src/components/menus/FixedMenu.tsx'
import { MergeMenu } from '../../../src/renderer/src/components/menus/MergeMenu.tsx'
import { SpeakerMenu } from '../../../src/renderer/src/components/menus/SpeakerMenu.tsx'
import { Select } from '../../../src/renderer/src/components/select/Select.tsx'
import { tip, tipIfClipped, tipReason } from '../../../src/renderer/src/components/tooltip/tip.ts'
import { PALETTE } from '../../../src/shared/meetings/palette.ts'
import { report } from '../report.ts'
import { Specimen, sample } from '../specimen.tsx'

/**
 * A function, so the text is chosen while rendering. main.tsx loads this module before it sets the
 * language, which would be too early for a constant.
 */
const longTitle = () =>
  sample(
    'Переезд офиса и согласование бюджета на следующий год',
    'The office move and the approval of next year’s budget',
  )

const speakers = (): Speaker[] => [
  { id: 's1', name: sample('Анна', 'Anna'), color: PALETTE[0] },
  { id: 's2', name: sample('Борис', 'Boris'), color: PALETTE[1] },
  {
    id: 's3',
    name: sample(
      'Константин Константинопольский-Задунайский',
      'Constantine Featherstonehaugh-Cholmondeley',
    ),
    color: PALETTE[2],
  },
]

/**
 * What the owner gives a menu: the button that opened it, the place to attach to, and the ways to
 * close or pick.
 */
type OpenMenu = Pick<FixedMenuProps, 'anchor' | 'onClose'> & {
  trigger: HTMLElement
  onPick: (id: string) => void
}

function MenuOwner({ name, menu }: { name: string; menu: (open: OpenMenu) => ReactNode }) {
  // Holds both facts at once: null means closed, and an element means open at that button. A
  // second click on the button sets it back to null. The rectangle is not stored but measured on
  // each render while the menu is open.
  const [trigger, setTrigger] = useState<HTMLElement | null>(null)
  const onClose = () => setTrigger(null)
  // A pick is reported first and then closes the menu, so the owner needs no separate closing
  // step.
  function onPick(id: string) {
    report('picked', id)
    onClose()
  }
  return (
    <>
      <button
        type="button"
        className="chip"
        onClick={(event) => setTrigger(trigger ? null : event.currentTarget)}
      >
        {name}
      </button>
      {trigger && menu({ trigger, anchor: trigger.getBoundingClientRect(), onClose, onPick })}
    </>
  )
}

/**
 * Creating and gluing go through the same onPick with the ids 'new' and 'glue', so they too are
 * reported and close the menu.
 */
function speakerMenu(open: OpenMenu) {
  return (
    <SpeakerMenu
      {...open}
      speakers={speakers()}
      currentId="s2"
      canGlue={false}
      createDisabledReason={null}
      onCreate={() => open.onPick('new')}
      onGlue={() => open.onPick('glue')}
    />
  )
}

function ProjectSelect({ name, className }: { name: string; className?: string }) {
  // Options run from 0 to 13, with the odd cases mixed in: option 1 has a very long label and
  // option 12 has a hint.
  const options = Array.from({ length: 14 }, (_, index) => ({
    value: String(index),
    label: index === 1 ? longTitle() : `${sample('Проект', 'Project')} ${index}`,
    hint: index === 12 ? '×3' : undefined,
  }))
  // A string, because the option values are strings. It selects the last option, so an opened list
  // starts with its choice at the far end.
  const [value, setValue] = useState('13')
  return (
    <Select
      ariaLabel={name}
      className={className}
      icon={<Icon name="folder" size={15} />}
      options={options}
      value={value}
      onChange={setValue}
    />
  )
}

/**
 * The merge menu leaves out the first speaker, Anna, from the targets because she is the one being
 * merged. The corner row sits outside any Specimen.
 */
export function Section() {
  return (
    <>
      <Specimen title="Selects">
        <ProjectSelect name="Bare" />
        <ProjectSelect name="Chip" className="chip" />
        <ProjectSelect name="Filter" className="search-proj" />
      </Specimen>
      <Specimen title="Menus">
        <MenuOwner name="Speaker" menu={speakerMenu} />
        <MenuOwner
          name="Merge"
          menu={(open) => (
            <MergeMenu
              {...open}
              speakerName={sample('Анна', 'Anna')}
              targets={speakers().slice(1)}
            />
          )}
        />
      </Specimen>
      <Specimen title="Hints">
        <button type="button" className="btn sm" {...tip(sample('Поиск', 'Search'), { kbd: '⌘K' })}>
          Shortcut
        </button>
        <button type="button" className="btn sm" disabled {...tipReason(longTitle())}>
          Disabled
        </button>
        <span className="ellipsis" style={{ width: 140 }} {...tipIfClipped(longTitle())}>
          {longTitle()}
        </span>
      </Specimen>
      <div className="gallery-corner specimen-row">
        <ProjectSelect name="Corner select" className="chip" />
        <MenuOwner name="Corner menu" menu={speakerMenu} />
        <button type="button" className="chip" {...tip(longTitle(), { side: 'right' })}>
          Corner hint
        </button>
      </div>
    </>
  )
}
