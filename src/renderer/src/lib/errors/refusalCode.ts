import { errorCode } from '../../../../shared/errors.ts'
import { messageOf } from './ipcError.ts'

/** The free summary time of this device is spent. */
export const DEVICE_FREE_POOL_EXHAUSTED = 'device_free_pool_exhausted'
/** The free agent budget of this device is spent. */
export const DEVICE_FREE_AGENT_POOL_EXHAUSTED = 'device_free_agent_pool_exhausted'
/** The request reached the model, but the budget ran out before any text came. */
const AGENT_BUDGET_EXHAUSTED_BEFORE_ANSWER = 'agent_budget_exhausted_before_answer'
/** Some budget is left, but too little for this question. */
export const QUOTA_INSUFFICIENT_FOR_REQUEST = 'quota_insufficient_for_request'
/** No summary takes this much text. */
export const TRANSCRIPT_TOO_LONG = 'transcript_too_long'

const QUOTA_CODES = new Set([
  'quota_exceeded_lifetime',
  'quota_exceeded_monthly',
  'transcription_quota_exceeded_lifetime',
  'transcription_quota_exceeded_monthly',
  DEVICE_FREE_POOL_EXHAUSTED,
  DEVICE_FREE_AGENT_POOL_EXHAUSTED,
  AGENT_BUDGET_EXHAUSTED_BEFORE_ANSWER,
  QUOTA_INSUFFICIENT_FOR_REQUEST,
])

// "… [code]" or "… [code][figures]"
const TRAILING_CODE = /\[([a-z_]+)\](?:\[([^[\]]*)\])?$/i
const BARE_CODE = /^([a-z_]+)$/i

/** The code that a refusal carries, in lower case. */
export function extractErrorCode(error: unknown): string | undefined {
  if (!(error instanceof Error)) return undefined
  const message = messageOf(error)
  const code = errorCode(error) || (TRAILING_CODE.exec(message) ?? BARE_CODE.exec(message))?.[1]
  return code?.toLowerCase()
}

/** The figures of a refusal that ends in "[code][name=number,…]". Unreadable ones are left out. */
export function extractErrorExtra(error: unknown): Record<string, number> | undefined {
  if (!(error instanceof Error)) return undefined
  const pieces = TRAILING_CODE.exec(error.message)?.[2]?.split(',') ?? []
  const figures = pieces.flatMap((piece) => {
    const [, name, value] = /^([^=]+)=\s*(\S+)\s*$/.exec(piece) ?? []
    return name && Number.isFinite(Number(value)) ? [[name, Number(value)] as const] : []
  })
  return figures.length > 0 ? Object.fromEntries(figures) : undefined
}

export function isQuotaErrorCode(code: string | undefined): boolean {
  return code !== undefined && QUOTA_CODES.has(code)
}
