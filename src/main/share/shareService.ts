/*
 * Builds the functions behind the share page and keeps the state that outlives a single call: the
 * last letter and, inside the file delivery, the last saved path. A prepare request runs through
 * prepareShare with a delivery that is picked once, at creation, for the desktop or for a dry run.
 * Whoever is named as a recipient is compared with a list worked out afresh from the event, both
 * for a letter and for copied addresses. Copying again and revealing the file act only on what an
 * earlier share left here.
 */
import fs from 'node:fs'
import type { ShareMailClient } from '@kelo/shared-types'
import type { ShareIpcDeps } from '../../shared/api/index.ts'
import { CalendarEventMissingError } from '../calendar/errors.ts'
import type { EventCache } from '../calendar/eventCache.ts'
import type { OwnAddressesIn } from '../calendar/ownAnswer.ts'
import type { Settings } from '../settings/settings.ts'
import type { Desktop } from '../shell/desktop.ts'
import { deliverToDesktop, deliverToFolder } from './delivery.ts'
import type { Letter } from './letter/composeDraft.ts'
import { type PrepareShareDeps, prepareShare } from './prepareShare.ts'
import { areAllInvited, shareAttendees } from './recipients.ts'
import { createFileDelivery } from './transcript/fileDelivery.ts'

export interface ShareDeps extends Pick<PrepareShareDeps, 'meetings' | 'locale' | 'track' | 'now'> {
  events: Pick<EventCache, 'linkedEventAttendees' | 'calendarsWithEventOf'>
  ownIn: OwnAddressesIn
  desktop: Pick<Desktop, 'machine' | 'clipboard' | 'opener'>
  downloadsDir(): string
  settings: Settings
  /**
   * When set, it replaces the desktop delivery and is also the folder that files are saved into.
   */
  dryRunDir?: string
}

/** The last letter and the last file's path stay in here: the page can name neither. */
export function createShareIpcDeps(deps: ShareDeps): ShareIpcDeps {
  const { meetings, events, ownIn, settings, dryRunDir, track } = deps
  const { clipboard, opener } = deps.desktop
  // The folder is asked for at each save, so a changed downloads folder takes effect without a
  // restart.
  const files = createFileDelivery(() => dryRunDir ?? deps.downloadsDir())
  let lastDraft: Letter | undefined

  function invitees(meetingId: string) {
    const own = ownIn(meetings.get(meetingId)?.calendarConnectionId)
    const owners = events.calendarsWithEventOf(meetingId).map((id) => ownIn(id).owner)
    // The user counts as the owner only if all calendars holding the event name the same owner as
    // the linked one. With no such calendars this is true.
    const isOwnerUser = owners.every((owner) => owner === own.owner)
    // A missing event gives an empty list here, so no recipient passes the check.
    return shareAttendees(events.linkedEventAttendees(meetingId) ?? [], own, isOwnerUser)
  }

  function copyLetter(letter: Letter): Promise<void> {
    // Set before the write, so the letter can be copied again even if the clipboard refuses it
    // now. A dry run never comes through here, and copyText then answers false.
    lastDraft = letter
    return clipboard.writeRich(letter)
  }

  const deliver = dryRunDir
    ? deliverToFolder(dryRunDir, files)
    : deliverToDesktop({ files, copyLetter, openUrl: opener.openUrl })

  const saveMailClient = (shareMailClient: ShareMailClient) => settings.patch({ shareMailClient })

  return {
    async attendees(meetingId) {
      if (!events.linkedEventAttendees(meetingId)) throw new CalendarEventMissingError()
      return invitees(meetingId)
    },

    state: async () => ({ lastClient: settings.read().shareMailClient ?? null }),

    prepare: (request) => prepareShare(request, { ...deps, invitees, deliver, saveMailClient }),

    async copyAddresses({ meetingId, recipients }) {
      if (recipients.length === 0) return { ok: false, code: 'no_recipients' }
      if (!areAllInvited(recipients, invitees(meetingId))) {
        console.warn('Kelo share: copy addresses failed: recipient_not_invitee')
        return { ok: false, code: 'recipient_not_invitee' }
      }
      await clipboard.writeText(recipients.join(', '))
      track('share_done_action', { action: 'copy_addresses' })
      return { ok: true }
    },

    async revealFile() {
      const filePath = files.lastPath()
      // The user may have moved or deleted the file since it was saved.
      if (!filePath || !fs.existsSync(filePath)) return
      opener.showInFolder(filePath)
      track('share_done_action', { action: 'open_folder' })
    },

    async copyText() {
      if (!lastDraft) return false
      await clipboard.writeRich(lastDraft)
      track('share_done_action', { action: 'copy_again' })
      return true
    },
  }
}
