import { ANNOUNCEMENT_CACHE_MS } from '@kelo/shared-types'
import type { AnnouncementFeed, AnnouncementPublication } from '@kelo/validation'

const timeOf = (dateTime: string | null, otherwise: number) =>
  dateTime === null ? otherwise : Date.parse(dateTime)

/** From this moment on the feed has to be fetched again. */
export function staleAt(feed: AnnouncementFeed): number {
  return Date.parse(feed.serverNow) + ANNOUNCEMENT_CACHE_MS
}

function validUntil(feed: AnnouncementFeed): number {
  return Math.min(staleAt(feed), timeOf(feed.audienceValidUntil, Infinity))
}

/** The campaigns that run at the service's time `now`, in the feed's order. */
export function runningCampaigns(feed: AnnouncementFeed, now: number): AnnouncementPublication[] {
  if (now >= validUntil(feed)) return []
  return feed.campaigns.filter(
    ({ content }) =>
      timeOf(content.startsAt, -Infinity) <= now && now < timeOf(content.endsAt, Infinity),
  )
}

/** The time until the feed or one of its campaigns ends. A later start waits for a refresh. */
export function timeToNextEnd(feed: AnnouncementFeed, now: number): number {
  const ends = feed.campaigns
    .map(({ content }) => timeOf(content.endsAt, Infinity))
    .filter((end) => end > now)
  return Math.max(0, Math.min(validUntil(feed), ...ends) - now)
}
