import path from 'node:path'
import type { Page } from '@playwright/test'
import Database from 'better-sqlite3'
import { named } from '../support/controls.ts'
import type { Installation } from '../support/kelo.ts'

/** The meeting screen's controls, by their Russian names. */
export function meetingScreen(page: Page) {
  const main = page.getByRole('main')

  return {
    button: named('button', main),
    tab: named('tab', main),
    editor: named('textbox', main),
    menuItem: named('menuitem', page),
    dialogButton: named('button', page.getByRole('dialog')),
    /** The names that head this speaker's turns. */
    turns: (speaker: string) => main.getByRole('button', { name: new RegExp(`^${speaker}, \\d`) }),
    speakerNames: main.getByRole('combobox', { name: 'имя спикера' }),
    alert: main.getByRole('alert'),

    /** Types at the end of a short text, and leaves the caret there. */
    async typeAfter(text: string | RegExp, typed: string) {
      await main.getByRole('textbox').getByText(text).click()
      await page.keyboard.press('End')
      await page.keyboard.type(typed)
    },
    leaveEditor: () => main.getByRole('heading', { level: 1 }).click(),
  }
}

function runInIndex(kelo: Installation, sql: string) {
  const db = new Database(path.join(kelo.userData, 'index.db'))
  db.exec(sql)
  db.close()
}

/** Has the index database refuse every edit of a meeting, until the returned function is called. */
export function refuseEdits(kelo: Installation): () => void {
  runInIndex(
    kelo,
    `CREATE TRIGGER refuse BEFORE UPDATE ON meetings BEGIN SELECT RAISE(ABORT, 'disk full'); END`,
  )
  return () => runInIndex(kelo, 'DROP TRIGGER refuse')
}

/** Keeps every transcript from being read, until the returned function is called. */
export function hideTranscripts(kelo: Installation): () => void {
  runInIndex(kelo, 'ALTER TABLE segments RENAME TO hidden_segments')
  return () => runInIndex(kelo, 'ALTER TABLE hidden_segments RENAME TO segments')
}
