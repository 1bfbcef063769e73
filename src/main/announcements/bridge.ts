/*
 * Connects the page with the announcement feed, the card turn and the cached pictures. The page
 * starts with `initialize`, whose snapshot carries a generation, and passes that back in its later
 * calls; they are refused once a new generation has begun, as after a change of account. The
 * namespace, the generation and `pendingShow` are shared by these calls. When `reserve` hands out
 * a card, the page has to answer with `shown` or `notShown`.
 */
import { randomUUID } from 'node:crypto'
import path from 'node:path'
import { isAllowedAnnouncementUrl, type RecordingPhase } from '@kelo/validation'
import type { AnnouncementBridge, AnnouncementSnapshot } from '../../shared/api/index.ts'
import type { BackendClient } from '../backend/backendClient.ts'
import type { Opener } from '../shell/desktop.ts'
import type { Connection } from '../store/database/sqlite.ts'
import { AnnouncementCoordinator, type AnnouncementTransport } from './coordinator.ts'
import { AnnouncementMediaCache } from './mediaCache.ts'
import { AnnouncementStore, GUEST_NAMESPACE } from './store.ts'

interface AnnouncementBridgeDeps {
  db: Connection
  backend: Pick<
    BackendClient,
    'currentUserId' | 'getAnnouncements' | 'getAnnouncementImage' | 'dismissAnnouncement'
  >
  userDataDir: string
  opener: Pick<Opener, 'openUrl'>
  isNativeDialogOpen(): boolean
  /** Undefined until the page has reported one. */
  recordingPhase(): RecordingPhase | undefined
  /** Monotonic, in milliseconds. */
  clock?: () => number
}

/**
 * What the page may ask about announcements. Every call names the page's generation, so that a
 * page which is out of date neither gets answers nor acts for another account.
 */
export function createAnnouncementBridge(deps: AnnouncementBridgeDeps) {
  const { backend, opener, isNativeDialogOpen } = deps
  const store = new AnnouncementStore(deps.db)
  const media = new AnnouncementMediaCache(path.join(deps.userDataDir, 'announcement-media'))
  // The backend client knows by itself whose feed to ask for.
  const transport: AnnouncementTransport = {
    feed: () => backend.getAnnouncements(),
    dismiss: (_namespace, campaignId) => backend.dismissAnnouncement(campaignId),
  }
  const coordinator = new AnnouncementCoordinator(store, transport, deps.clock)

  // The coordinator starts out with the same namespace, so a guest's first call causes no switch.
  let namespace = GUEST_NAMESPACE
  let rendererGeneration = randomUUID()
  /** A card has been handed out, and the page has not yet said whether it was shown. */
  let pendingShow = false

  // The check matters: `confirmNotShown` frees the turn unconditionally, even one spent on a card
  // that was shown.
  function releaseUnshown(): void {
    if (pendingShow) store.confirmNotShown()
    pendingShow = false
  }

  // The old page can no longer answer for its card, so an unanswered turn is given back here.
  function beginGeneration(): void {
    releaseUnshown()
    rendererGeneration = randomUUID()
  }

  // The new context drops the fetched feed even if the namespace is unchanged, so the next refresh
  // asks the service again.
  function invalidate(): void {
    beginGeneration()
    coordinator.switchContext(namespace)
  }

  function updateContext(): void {
    const userId = backend.currentUserId()
    const current = userId ? `account:${userId}` : GUEST_NAMESPACE
    if (current === namespace) return
    // Set before `invalidate`, which passes it on to the coordinator.
    namespace = current
    invalidate()
  }

  // Looks up the account first: a change replaces the generation, and the one from the page then
  // fails the comparison.
  function validateGeneration(generation: string): void {
    updateContext()
    if (generation !== rendererGeneration) throw new Error('Kelo: announcement renderer changed')
  }

  // A phase that has not been reported counts as busy, so no card opens before the page has told
  // its state.
  function isUserBusy(): boolean {
    const phase = deps.recordingPhase()
    return !phase || phase === 'recording' || phase === 'paused' || isNativeDialogOpen()
  }

  const snapshot = (): AnnouncementSnapshot => ({
    generation: rendererGeneration,
    campaigns: coordinator.candidates(),
    nativeBlocked: isNativeDialogOpen(),
    expiresInMs: coordinator.remainingMs(),
  })

  const bridge: AnnouncementBridge = {
    async initialize() {
      beginGeneration()
      updateContext()
      await coordinator.refresh()
      return snapshot()
    },

    async refresh(generation) {
      validateGeneration(generation)
      await coordinator.refresh()
      // The account or the page may have changed during the wait. Unchecked, the snapshot would
      // hand the new generation to the old page.
      validateGeneration(generation)
      return snapshot()
    },

    async reserve({ generation, ready, blocked }) {
      validateGeneration(generation)
      // Going on would find the turn taken, get null and clear `pendingShow`; a later `notShown`
      // could then no longer give the turn back.
      if (pendingShow) return null
      const card = coordinator.reserveCard(!ready || blocked || isUserBusy())
      pendingShow = card !== null
      return card
    },

    async shown(generation) {
      validateGeneration(generation)
      pendingShow = false
    },

    async notShown(generation) {
      validateGeneration(generation)
      releaseUnshown()
    },

    async dismiss({ generation, campaignId }) {
      validateGeneration(generation)
      coordinator.dismiss(campaignId)
    },

    async background(generation) {
      validateGeneration(generation)
      coordinator.background()
    },

    async foreground(generation) {
      validateGeneration(generation)
      coordinator.foreground()
    },

    async image({ generation, campaignId, assetId }) {
      validateGeneration(generation)
      // Only a campaign that is running and not dismissed gives out its pictures, so a known asset
      // id alone is not enough.
      const campaign = coordinator.candidates().find((one) => one.campaignId === campaignId)
      const asset = campaign?.assets.find(({ id }) => id === assetId)
      if (!asset) throw new Error('Kelo: announcement asset not eligible')

      const image =
        (await media.read(namespace, asset)) ?? (await backend.getAnnouncementImage(asset))
      // `namespace` is read anew for the write, so without this check a picture fetched for one
      // account could be filed under the next.
      validateGeneration(generation)
      // After a hit too: the time of the last write is what keeps a picture in the cache.
      await media.write(namespace, asset, image)
      validateGeneration(generation)
      return image
    },

    async openExternal({ generation, url }) {
      validateGeneration(generation)
      if (!isAllowedAnnouncementUrl(url)) throw new Error('Kelo: announcement link refused')
      await opener.openUrl(url)
    },
  }

  return { bridge, invalidate }
}
