import type { Sender } from '../shell/shell.ts'

/** Compared as text, because a URL parser gives every custom scheme the same origin. */
export function isTrustedSender({ origin }: Sender, trustedOrigin: string | undefined): boolean {
  return Boolean(origin) && origin === trustedOrigin
}
