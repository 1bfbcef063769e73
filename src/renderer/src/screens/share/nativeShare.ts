import type { ShareBridge } from '../../../../shared/api/index.ts'

/** Sends a request over the share bridge. The web demo has none, so there every request fails. */
export async function askShare<Answer>(request: (share: ShareBridge) => Promise<Answer>) {
  if (!window.keloShare) throw new Error('Kelo: share bridge unavailable')
  return request(window.keloShare)
}
