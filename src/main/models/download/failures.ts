import type { ModelDownloadFailureReason } from '@kelo/shared-types'
import { errorCode, errorMessage } from '../../../shared/errors.ts'

type DownloadErrorCode = 'MODEL_REFUSED' | 'MODEL_HTTP_STATUS' | 'MODEL_STALLED' | 'MODEL_CHECKSUM'

/** A failure that the downloader finds itself. Its code, not its wording, says what kind it is. */
export class DownloadError extends Error {
  readonly code: DownloadErrorCode

  constructor(code: DownloadErrorCode, message: string) {
    super(message)
    this.code = code
  }
}

const DISK_CODES = new Set(['ENOSPC', 'EDQUOT', 'EROFS', 'EACCES', 'EPERM', 'EIO'])

const NETWORK_CODES = new Set([
  'ENOTFOUND',
  'EAI_AGAIN',
  'EAI_FAIL',
  'ECONNRESET',
  'ECONNREFUSED',
  'ECONNABORTED',
  'EPIPE',
  'ETIMEDOUT',
  'ENETDOWN',
  'ENETUNREACH',
  'EHOSTDOWN',
  'EHOSTUNREACH',
  'EADDRNOTAVAIL',
  'ERR_STREAM_PREMATURE_CLOSE',
  'MODEL_STALLED',
])

const NETWORK_MARKERS =
  /enotfound|eai_again|econnreset|econnrefused|etimedout|socket hang up|network|getaddrinfo/i

/** The codes of an error, of its causes, and of the attempts that it aggregates. */
function codesOf(error: unknown): string[] {
  const chain = new Set([error])
  for (const link of chain) {
    if (link instanceof Error) chain.add(link.cause)
    if (link instanceof AggregateError) for (const attempt of link.errors) chain.add(attempt)
  }
  return [...chain].flatMap((link) => errorCode(link) ?? [])
}

export function isNetworkError(error: unknown): boolean {
  const codes = codesOf(error)
  if (codes.length === 0) return NETWORK_MARKERS.test(errorMessage(error))
  return codes.some((code) => NETWORK_CODES.has(code))
}

export function downloadFailureReason(error: unknown): ModelDownloadFailureReason {
  const code = errorCode(error) ?? ''
  if (DISK_CODES.has(code)) return 'disk'
  if (code === 'MODEL_CHECKSUM') return 'checksum'
  return isNetworkError(error) ? 'network' : 'other'
}

/** For a checkout, which has no download source of its own. */
const NO_SOURCE = 'Моделей здесь ещё нет. Выполните «npm run models» и попробуйте снова'

/** The text that the user sees; the failure itself goes to the log only. */
export function friendlyDownloadError(error: unknown, { base }: { base: string }): string {
  if (base === '') return NO_SOURCE
  return isNetworkError(error)
    ? 'Нет соединения с интернетом'
    : 'Не удалось скачать. Попробуйте снова'
}
