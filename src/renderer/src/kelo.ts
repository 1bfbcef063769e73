import type { AccountBridge, KeloApi } from '../../shared/api/index.ts'

export type KeloBridge = KeloApi

function resolveKelo(): KeloBridge {
  if (window.kelo) return { ...window.kelo }
  throw new Error('Kelo bridge unavailable: preload did not expose window.kelo')
}

/** The page's one way to the operations of the main process. */
export const kelo = resolveKelo()

/** Call it inside asynchronous code, so that a missing bridge arrives as a rejection. */
export function accountBridge(): AccountBridge {
  if (!window.keloAccount) throw new Error('Kelo: account bridge unavailable')
  return window.keloAccount
}
