import type { AnnouncementPublication } from '@kelo/validation'
import type { AnnouncementRendererBridge, AnnouncementSnapshot } from '../../../shared/api/index.ts'
import { createGeneration, type IsCurrent } from '../../../shared/generation.ts'
import type { Unsubscribe } from '../../../shared/listeners.ts'
import { logFailure } from '../lib/errors/logFailure.ts'
import { onWindow, teardownOf } from '../lib/teardown.ts'
import type { Route } from '../state/appState.ts'
import { createBoard } from './board.ts'
import { publicationKey } from './publication.ts'

/** What announcements depend on in the rest of the page. */
export interface Surroundings {
  /** The signed-in address. It is only ever compared. */
  account: string | null
  route: Route
  /** Moves also when the user opens another meeting from one. */
  visits: number
  /** Something else needs the user. */
  blocked: boolean
}

const report = logFailure('announcement action')

/** Calls that come while `task` runs fold into one further run after it. */
function oneAtATime(task: () => Promise<void>): () => void {
  let isRunning = false
  let isWanted = false

  async function run(): Promise<void> {
    isRunning = true
    while (isWanted) {
      isWanted = false
      await task()
    }
    isRunning = false
  }

  return () => {
    isWanted = true
    if (!isRunning) void run()
  }
}

/** Keeps the board in step with the main process: refreshes, the card's turn and dismissals. */
export function createAnnouncementLifecycle(bridge: AnnouncementRendererBridge) {
  const board = createBoard()
  /** Ends at an invalidation, and takes the refresh that is under way with it. */
  const contextVersion = createGeneration()
  /** Ends with the generation or the account, and takes the unanswered dismissals with it. */
  const dataEpoch = createGeneration()
  const pendingDismissals = new Set<string>()
  let generation: string | null = null
  let surroundings: Surroundings | null = null
  let isStarted = false
  let isFocused = false
  /** The focus came back while no generation was held, so the main process has yet to hear of it. */
  let owesForeground = false

  function beginDataEpoch(): void {
    dataEpoch.next()
    pendingDismissals.clear()
    board.cancelVisualExit()
  }

  function forget(): void {
    contextVersion.next()
    generation = null
    beginDataEpoch()
    board.clear()
  }

  function tell(news: 'shown' | 'background' | 'foreground'): void {
    if (generation) bridge[news](generation).catch(report)
  }

  /** Left untold, the time in the foreground would count as part of one long absence. */
  function tellForeground(): void {
    owesForeground = generation === null
    tell('foreground')
  }

  const isClearForCard = () =>
    surroundings?.blocked === false &&
    document.hasFocus() &&
    !document.querySelector('[role="dialog"], dialog[open]')

  async function offerCard(snapshot: AnnouncementSnapshot, isCurrent: IsCurrent): Promise<void> {
    if (snapshot.nativeBlocked || !isClearForCard()) return
    const request = { generation: snapshot.generation, ready: true, blocked: false }
    const card = await bridge.reserve(request)
    if (!card) return
    if (isCurrent() && board.isValid() && isClearForCard()) board.showCard(card)
    else bridge.notShown(snapshot.generation).catch(report)
  }

  const refresh = oneAtATime(async () => {
    if (!isStarted) return
    const isCurrent = contextVersion.current()
    try {
      const snapshot = await (generation ? bridge.refresh(generation) : bridge.initialize())
      if (!isCurrent()) return
      if (snapshot.generation !== generation) beginDataEpoch()
      generation = snapshot.generation
      board.apply(snapshot)
      if (owesForeground && isFocused) tellForeground()
      await offerCard(snapshot, isCurrent)
    } catch (error) {
      if (!isCurrent()) return
      // There is no retry: the next focus, screen or push starts over.
      forget()
      logFailure('announcement refresh')(error)
    }
  })

  function onInvalidated(): void {
    forget()
    refresh()
  }

  function onFocus(): void {
    isFocused = true
    tellForeground()
    refresh()
  }

  function onBlur(): void {
    isFocused = false
    board.cancelVisualExit()
    board.hideCard()
    tell('background')
  }

  return {
    store: board.store,
    hideCard: board.hideCard,
    endExit: board.endExit,
    confirmShown: () => tell('shown'),

    start(): Unsubscribe {
      isStarted = true
      isFocused = document.hasFocus()
      const stopListening = teardownOf(
        bridge.onInvalidated(onInvalidated),
        onWindow('focus', onFocus),
        onWindow('online', onFocus),
        onWindow('blur', onBlur),
      )
      refresh()
      return () => {
        isStarted = false
        stopListening()
        forget()
      }
    },

    /** To be called with the first surroundings, and at every change of them. */
    surround(next: Surroundings): void {
      if (next.account !== surroundings?.account) beginDataEpoch()
      surroundings = next
      board.cancelVisualExit()
      board.hideCard()
      if (!next.blocked) refresh()
    },

    /** The publication stays on show until the main process has recorded its dismissal. */
    async close(publication: AnnouncementPublication): Promise<void> {
      const key = publicationKey(publication)
      if (!generation || pendingDismissals.has(key)) return
      const isSameData = dataEpoch.current()
      const isUndisturbed = board.watchVisuals()
      pendingDismissals.add(key)
      try {
        await bridge.dismiss({ generation, campaignId: publication.campaignId })
        if (isSameData()) board.remove(publication, { fade: isFocused && isUndisturbed() })
      } catch (error) {
        // It is still there, and can be closed again.
        report(error)
      }
      if (isSameData()) pendingDismissals.delete(key)
    },

    openLink(url: string): void {
      if (generation) bridge.openExternal({ generation, url }).catch(report)
    },

    /** `onLoaded` is not called for a picture that cannot be had: a card does without it. */
    loadImage(campaignId: string, assetId: string, onLoaded: (dataUrl: string) => void): void {
      if (generation) bridge.image({ generation, campaignId, assetId }).then(onLoaded, report)
    },
  }
}

export type AnnouncementLifecycle = ReturnType<typeof createAnnouncementLifecycle>
