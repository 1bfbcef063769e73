/*
 * Has a share prepared and tracks the attempt for the screen: `busy` while it runs, `failure` once
 * it has gone wrong. A success is not kept here but handed to `onPrepared` together with its
 * request. A refusal and a thrown error both end as a `ShareFailure`, so callers of `prepare` need
 * no catch of their own.
 */
import type { ShareMailClient } from '@kelo/shared-types'
import type {
  ShareClient,
  ShareErrorCode,
  SharePrepareRequest,
  SharePrepareResult,
} from '@kelo/validation'
import { useState } from 'react'
import { askShare } from './nativeShare.ts'

export type ShareFailure =
  { kind: 'openFailed'; client: ShareMailClient } | { kind: 'fileWriteFailed' | 'generic' }

export interface PreparedShare {
  request: SharePrepareRequest
  result: Extract<SharePrepareResult, { ok: true }>
}

export const GENERIC_FAILURE: ShareFailure = { kind: 'generic' }

/**
 * An `open_failed` for 'copy' falls through to the generic failure, because `openFailed` has to
 * name a mail client.
 */
function failureOf(code: ShareErrorCode, client: ShareClient): ShareFailure {
  if (code === 'open_failed' && client !== 'copy') return { kind: 'openFailed', client }
  return code === 'file_write_failed' ? { kind: 'fileWriteFailed' } : GENERIC_FAILURE
}

export function usePreparation(onPrepared: (prepared: PreparedShare) => void) {
  const [busy, setBusy] = useState(false)
  const [failure, setFailure] = useState<ShareFailure | null>(null)

  async function prepare(request: SharePrepareRequest): Promise<void> {
    setBusy(true)
    setFailure(null)
    try {
      const result = await askShare((share) => share.prepare(request))
      // `onPrepared` runs inside the try, so an exception from it shows as the generic failure
      // too.
      if (result.ok) onPrepared({ request, result })
      else setFailure(failureOf(result.code, request.client))
    } catch {
      setFailure(GENERIC_FAILURE)
    } finally {
      setBusy(false)
    }
  }

  return { busy, failure, prepare, dismissFailure: () => setFailure(null) }
}
