import { errorMessage } from '../../../../shared/errors.ts'
import { i18n } from '../../i18n/i18n.ts'
import { textForCode } from '../../i18n/textForCode.ts'
import {
  DEVICE_FREE_AGENT_POOL_EXHAUSTED,
  DEVICE_FREE_POOL_EXHAUSTED,
  extractErrorCode,
  extractErrorExtra,
  isQuotaErrorCode,
  TRANSCRIPT_TOO_LONG,
} from './refusalCode.ts'

/** What stands in the place of an answer or a summary that could not be had. */
export interface AgentErrorInfo {
  /** Asked anew whenever it is shown, since the language can change meanwhile. */
  text: () => string
  /** A balance is spent, so there is no point in offering another try. */
  quota?: true
  /** Another try would fail the same way. */
  tooLong?: true
}

const NETWORK_FAILURE = /network|fetch|econnrefused/i

const wholeMinutes = (seconds: number) => Math.max(0, Math.round(seconds / 60))

/** Names figures only when the refusal itself carried both. */
function summaryPoolText(failure: unknown): string {
  const { neededSeconds, availableSeconds } = extractErrorExtra(failure) ?? {}
  if (neededSeconds === undefined || availableSeconds === undefined) {
    return i18n.t('agentPanel:errors.device_free_pool_exhausted_unknown')
  }
  return i18n.t('agentPanel:errors.device_free_pool_exhausted_needed', {
    needed: wholeMinutes(neededSeconds),
    available: wholeMinutes(availableSeconds),
  })
}

function textOf(code: string | undefined, failure: unknown): string {
  if (!code) {
    const unreachable = NETWORK_FAILURE.test(errorMessage(failure))
    return i18n.t(`agentPanel:errors.${unreachable ? 'network' : 'generic'}`)
  }
  if (code === DEVICE_FREE_POOL_EXHAUSTED) return summaryPoolText(failure)
  if (code === DEVICE_FREE_AGENT_POOL_EXHAUSTED) {
    return i18n.t('agentPanel:errors.device_free_agent_pool_exhausted_unknown')
  }
  return textForCode('agentPanel:errors', code)
}

/** The text for a failed cloud request, chosen by its code. The raw message is never shown. */
export function agentErrorMessage(failure: unknown): AgentErrorInfo {
  const code = extractErrorCode(failure)
  return {
    text: () => textOf(code, failure),
    ...(code === TRANSCRIPT_TOO_LONG && { tooLong: true }),
    ...(isQuotaErrorCode(code) && { quota: true }),
  }
}
