/*
 * Runs the transcript editor with its speaker menu, against an owner that supplies segments and
 * takes commits. A click on a speaker stores where the menu belongs; a pick there goes back to the
 * editor through its ref, by segment id. The buttons above the editor change its props or call it
 * from outside, so a test can do this in the middle of an edit.
 */
import {
  type SpeakerClickInfo,
  TranscriptEditor,
  type TranscriptEditorHandle,
  type TranscriptSegment,
} from '@kelo/ui'
import { useRef, useState } from 'react'
import { SpeakerMenu } from '../../../src/renderer/src/components/menus/SpeakerMenu.tsx'
import { Outside, useOwner } from '../editorOwner.tsx'
import { report } from '../report.ts'
import { Specimen, sample } from '../specimen.tsx'

const VARIANTS = ['speaker', 'plain', 'note'] as const

/**
 * Speakers alternate and ids count from 1: three texts give g1 by s1 at 00:05, g2 by s2 at 01:05
 * and g3 by s1 at 02:05. The time puts a 0 before the index, so it keeps two digits for up to ten
 * texts.
 */
function turns(...texts: string[]): TranscriptSegment[] {
  return texts.map((text, index) => ({
    id: `g${index + 1}`,
    speakerId: `s${(index % 2) + 1}`,
    tc: `0${index}:05`,
    text,
    ai: true,
  }))
}

export function Section() {
  // All three contents start again at g1, so a segment id is unique only within one of them.
  const owner = useOwner<TranscriptSegment[]>({
    first: turns(
      sample(
        'Коллеги, начнём с бюджета. В прошлом квартале мы вышли за план на **двенадцать процентов**, и почти всё это пришлось на подрядчиков.',
        'Let us start with the budget. Last quarter we were **twelve percent** over the plan, and nearly all of that went to contractors.',
      ),
      sample(
        'Да, цифры лежат на https://example.com/q3_report',
        'Yes, the figures are at https://example.com/q3_report',
      ),
      sample(
        'Тогда решим так.\n\nСмету обновим до пятницы.',
        'Then it is settled.\n\nWe update the estimate by Friday.',
      ),
    ),
    second: turns('Another meeting'),
    incoming: turns('Written elsewhere'),
  })
  const [variant, setVariant] = useState<(typeof VARIANTS)[number]>('speaker')
  // Neither this nor the variant is part of the editor's key, so switching them changes props on
  // the mounted editor and does not start a new one.
  const [readOnly, setReadOnly] = useState(false)
  // Rename adds a plus sign, 'Anna' to 'Anna+'. The segments hold only speaker ids, so a rename
  // does not touch them.
  const [firstName, setFirstName] = useState(sample('Анна', 'Anna'))
  // Undefined means closed. While set, it also tells the editor which segment has its menu open.
  const [menu, setMenu] = useState<SpeakerClickInfo>()
  const editor = useRef<TranscriptEditorHandle>(null)

  const speakers = [
    { id: 's1', name: firstName, color: 'var(--accent)' },
    {
      id: 's2',
      name: sample('Константин Константинопольский', 'Bartholomew Featherstonehaugh'),
      color: 'var(--accent-2)',
    },
  ]
  // Gives undefined for an unknown id; the editor then gets '-' as the name and no colour.
  const speaker = (id: string) => speakers.find((one) => one.id === id)

  // Shared path for picks that change the text: close the menu, act on the segment, then focus
  // that segment's speaker.
  function fromMenu(act: (editor: TranscriptEditorHandle, segmentId: string) => void) {
    setMenu(undefined)
    // `menu` is still the value from this render, although setMenu was just called, so its segment
    // id remains usable below. If the editor is not mounted, the menu just closes.
    if (!editor.current || !menu) return
    act(editor.current, menu.segmentId)
    // Comes after the action, so that focus is set on the speaker as the action left it.
    editor.current.focusSpeaker(menu.segmentId)
  }

  // Flush waits for the editor's result before reporting it; an undefined result is recorded as
  // null, the default in `report`. Creating a speaker only closes the menu, which is also given a
  // reason why creation is disabled.
  return (
    <Specimen title="Transcript" column>
      {owner.controls}
      <div className="specimen-row">
        {VARIANTS.map((name) => (
          <Outside key={name} onClick={() => setVariant(name)}>
            {name}
          </Outside>
        ))}
        <Outside onClick={() => setReadOnly(!readOnly)}>Read only</Outside>
        <Outside onClick={() => setFirstName(`${firstName}+`)}>Rename</Outside>
        <Outside onClick={async () => report('flush', await editor.current?.flush())}>
          Flush
        </Outside>
      </div>
      <div className="card gallery-editor">
        <TranscriptEditor
          key={owner.key}
          ref={editor}
          ariaLabel="Transcript"
          variant={variant}
          readOnly={readOnly}
          segments={owner.content}
          textId={owner.key}
          defaultSpeakerId="s1"
          endSec={600}
          speakerName={(id) => speaker(id)?.name ?? '-'}
          speakerColor={(id) => speaker(id)?.color}
          speakerMenuLabel={sample('Сменить спикера', 'Change speaker')}
          openSpeakerMenuFor={menu?.segmentId}
          onSpeakerClick={setMenu}
          onSeek={(tc) => report('seek', tc)}
          onSpeakersInDocChange={(ids) => report('speakers', ids)}
          onCommit={owner.save}
          shouldCommitOnUnmount={owner.isCurrent}
        />
      </div>
      {menu && (
        <SpeakerMenu
          key={menu.segmentId}
          anchor={menu.anchor}
          trigger={menu.trigger}
          speakers={speakers}
          currentId={menu.speakerId}
          canGlue={menu.canGlue}
          createDisabledReason={sample('Не больше 2 спикеров', 'Up to 2 speakers')}
          onPick={(speakerId) => fromMenu((editor, id) => editor.reassign(id, speakerId))}
          onGlue={() => fromMenu((editor, id) => editor.glueWithPrevious(id))}
          onCreate={() => setMenu(undefined)}
          onClose={() => setMenu(undefined)}
        />
      )}
    </Specimen>
  )
}
