/*
 * Loads the invitees of a meeting's event and keeps which of them are ticked, beginning with the
 * suggested ones. The ticks are a set of addresses, and `addresses` and `allSelected` are derived
 * from it and the list at each render, so they cannot drift apart.
 */
import type { ShareAttendee } from '@kelo/validation'
import { useEffect, useState } from 'react'
import { eventLinkFailure } from '../../lib/errors/eventLinkFailure.ts'
import { askShare } from './nativeShare.ts'

export type Recipients = ReturnType<typeof useRecipients>

const addressesOf = (attendees: ShareAttendee[]) => attendees.map(({ email }) => email)

/** The event's invitees, and which of them get the letter. */
export function useRecipients(meetingId: string) {
  const [status, setStatus] = useState<'loading' | 'ready' | 'eventGone' | 'unavailable'>('loading')
  const [attendees, setAttendees] = useState<ShareAttendee[]>([])
  const [selected, setSelected] = useState<ReadonlySet<string>>(new Set())

  useEffect(() => {
    // Cleared by the cleanup, so that a late answer for a former meeting does not replace the
    // present one's list.
    let wanted = true
    askShare((share) => share.attendees({ meetingId })).then(
      (list) => {
        if (!wanted) return
        setAttendees(list)
        setSelected(new Set(addressesOf(list.filter(({ suggested }) => suggested))))
        setStatus('ready')
      },
      (error) =>
        wanted && setStatus(eventLinkFailure(error) === 'missing' ? 'eventGone' : 'unavailable'),
    )
    return () => {
      wanted = false
    }
  }, [meetingId])

  const addresses = addressesOf(attendees).filter((email) => selected.has(email))
  // With two of three ticked, 2 is not 3. An empty list counts as all selected.
  const allSelected = addresses.length === attendees.length

  return {
    status,
    attendees,
    selected,
    /** In the list's order, whichever was ticked first. */
    addresses,
    allSelected,
    toggle(email: string) {
      const next = new Set(selected)
      // `delete` returns false when the address was not in the set, and then it is added. The work
      // is done on a copy because React ignores a set whose identity has not changed.
      if (!next.delete(email)) next.add(email)
      setSelected(next)
    },
    toggleAll: () => setSelected(new Set(allSelected ? [] : addressesOf(attendees))),
  }
}
