/*
 * Checks which explanation each kind of start-up error gets, down to the crash log's path for an
 * error that nothing else recognises.
 */
import { expect, test } from 'vitest'
import { tempDir } from '../../../test/support/tempDir.ts'
import { createSettings } from '../settings/settings.ts'
import { ArchiveUnreadableError } from '../store/database/connect.ts'
import { createTranslator } from '../texts/translator.ts'
import { explainStartFailure } from './startFailure.ts'

test.each([
  [new ArchiveUnreadableError('/data/index.db', null), /index\.db.*«\/recordings»/],
  [Object.assign(new Error('disk I/O error'), { code: 'SQLITE_IOERR_SHMSIZE' }), /нет места/],
  [Object.assign(new Error('mkdir'), { code: 'ENOSPC' }), /нет места/],
  [Object.assign(new Error('mkdir'), { code: 'EACCES' }), /не может записывать/],
  [new Error('anything else'), /^kelo-crash\.log$/],
])('explains %s', (error, detail) => {
  const userDataDir = tempDir()
  // This has to reach the folder on disk, because explainStartFailure builds its own settings from
  // userDataDir and names the chosen recordings folder in the archive message.
  createSettings(userDataDir).patch({ storageDir: '/recordings' })
  const crashLogPath = 'kelo-crash.log'
  const { t } = createTranslator()
  expect(explainStartFailure(error, { t, userDataDir, crashLogPath }).detail).toMatch(detail)
})
