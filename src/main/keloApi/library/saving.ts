/*
 * Saves audio and texts where the user chooses. Each member builds a suggested name, opens the
 * save dialog and hands it a function that writes to the chosen target.
 */
import fs from 'node:fs'
import type { RealMeetingStore } from '../../../services/meetingFolder/realMeetingStore.ts'
import type { Dialogs } from '../../shell/desktop.ts'
import type { Translator } from '../../texts/translator.ts'
import type { Members } from '../members.ts'

interface SavingDeps {
  store: Pick<RealMeetingStore, 'get' | 'audioPath'>
  dialogs: Pick<Dialogs, 'saveFile'>
  t: Translator['t']
}

/**
 * Each character that Windows forbids in names becomes one hyphen, so "a/b" gives "a-b" and no
 * title can point into another folder.
 */
const toFileName = (text: string) => text.replace(/[/\\:*?"<>|]/g, '-')

/** Copies that the user keeps outside the archive. */
export function savingMembers({ store, dialogs, t }: SavingDeps) {
  return {
    async saveMeetingAudio(meetingId) {
      const wavPath = store.audioPath(meetingId)
      // Answers before a dialog opens, so the user is not asked for a place when there is nothing
      // to save.
      if (wavPath === null) return false
      const options = {
        title: t('saveAudioTitle'),
        defaultPath: `${toFileName(store.get(meetingId)?.title ?? 'meeting')}.wav`,
        filters: [{ name: 'WAV', extensions: ['wav'] }],
      }
      // A copy, so the archive keeps its own audio.
      return dialogs.saveFile(options, (target) => fs.promises.copyFile(wavPath, target))
    },

    saveText({ suggestedName, content }) {
      // The extension is looked for in any case: "a/b" is offered as "a-b.md", while "Notes.MD"
      // stays as it is.
      const name = toFileName(suggestedName)
      const options = {
        title: t('saveTextTitle'),
        defaultPath: /\.md$/i.test(name) ? name : `${name}.md`,
        filters: [{ name: 'Markdown', extensions: ['md'] }],
      }
      return dialogs.saveFile(options, (target) => fs.promises.writeFile(target, content))
    },
  } satisfies Members
}
