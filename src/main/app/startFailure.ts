import { errorCode, errorMessage } from '../../shared/errors.ts'
import { createSettings, meetingsDirOf, SettingsUnreadableError } from '../settings/settings.ts'
import { ArchiveUnreadableError } from '../store/database/connect.ts'
import type { Translator } from '../texts/translator.ts'

/** SQLite reports the last of them when it cannot make room for its shared index. */
const DISK_FULL = ['ENOSPC', 'EDQUOT', 'SQLITE_FULL', 'SQLITE_IOERR_WRITE', 'SQLITE_IOERR_SHMSIZE']
const NOT_WRITABLE = ['EACCES', 'EPERM', 'EROFS', 'SQLITE_READONLY']

interface Surroundings {
  t: Translator['t']
  userDataDir: string
  /** Absent when not even the log could be set up. */
  crashLogPath: string | undefined
}

/** What the user is told of a start that failed, and can do about it. */
export function explainStartFailure(
  error: unknown,
  { t, userDataDir, crashLogPath }: Surroundings,
): { title: string; detail: string } {
  if (error instanceof ArchiveUnreadableError) {
    const folder = meetingsDirOf(createSettings(userDataDir), userDataDir)
    const detail = t('archiveUnreadableDetail', { file: error.file, folder })
    return { title: t('archiveUnreadable'), detail }
  }
  const title = t('startFailed')
  if (error instanceof SettingsUnreadableError) {
    return { title, detail: t('settingsUnreadableDetail', { file: error.file }) }
  }
  const code = errorCode(error) ?? ''
  if (DISK_FULL.includes(code)) {
    return { title, detail: t('diskFullDetail', { folder: userDataDir }) }
  }
  if (NOT_WRITABLE.includes(code)) {
    return { title, detail: t('notWritableDetail', { folder: userDataDir }) }
  }
  return { title, detail: crashLogPath ?? errorMessage(error) }
}
