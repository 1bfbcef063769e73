import type { Locale } from '../../../shared/locale.ts'
import { translate } from '../../texts/translator.ts'
import { cleanTitle, firstCodePoints } from '../letter/title.ts'

/** In code points. */
const FILENAME_TITLE_MAX = 80

const FORBIDDEN = /[\\/:*?"<>|]/g
/** Windows takes such a name for a device, whatever extension follows. */
const WINDOWS_DEVICE = /^(con|prn|aux|nul|com[1-9]|lpt[1-9]) ?(\.|$)/i

/** The same on every system, since the file goes on to other people's computers. */
export function sanitizeFilename(title: string, fallback: string): string {
  const visible = cleanTitle(title.replace(FORBIDDEN, ' ')).replace(/^[. ]+/, '')
  const stem = firstCodePoints(visible, FILENAME_TITLE_MAX).replace(/[. ]+$/, '')
  if (!stem) return fallback
  return WINDOWS_DEVICE.test(stem) ? `_${stem}` : stem
}

export function transcriptFileName(title: string, locale: Locale): string {
  const stem = sanitizeFilename(title, translate(locale, 'shareUntitledFileTitle'))
  return translate(locale, 'shareTranscriptFileName', { title: stem })
}
