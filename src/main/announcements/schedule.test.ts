/*
 * Checks at single moments which campaigns run and how long that answer stays valid. Each row sets
 * up one campaign in a feed that goes stale after 60 minutes.
 */
import type { AnnouncementFeed } from '@kelo/validation'
import { expect, test } from 'vitest'
import { aPublication } from '../../../test/support/builders.ts'
import { MINUTE_MS } from '../../shared/time.ts'
import { runningCampaigns, timeToNextEnd } from './schedule.ts'

const FETCHED = Date.parse('2030-01-01T12:00:00Z')
/**
 * A row that leaves a time out gets null, which means no bound on that side.
 */
const at = (minute?: number) =>
  minute === undefined ? null : new Date(FETCHED + minute * MINUTE_MS).toISOString()

// Minutes after the fetch.
test.each([
  { now: 0, runs: true, left: 60 },
  { now: 60, runs: false, left: 0 },
  { starts: 10, now: 9, runs: false, left: 51 },
  { starts: 10, now: 10, runs: true, left: 50 },
  { ends: 10, now: 9, runs: true, left: 1 },
  { ends: 10, now: 10, runs: false, left: 50 },
  { ends: 90, now: 59, runs: true, left: 1 },
  { audience: 20, now: 5, runs: true, left: 15 },
  { audience: 0, now: 0, runs: false, left: 0 },
  { audience: -5, now: 0, runs: false, left: 0 },
])('the schedule %j', ({ starts, ends, audience, now, runs, left }) => {
  const campaign = aPublication({ startsAt: at(starts), endsAt: at(ends) })
  const feed: AnnouncementFeed = {
    schemaVersion: 2,
    serverNow: new Date(FETCHED).toISOString(),
    audienceValidUntil: at(audience),
    campaigns: [campaign],
    dismissedCampaignIds: [],
  }

  expect(runningCampaigns(feed, FETCHED + now * MINUTE_MS)).toEqual(runs ? [campaign] : [])
  // An end at 90 is cut to the feed's 60, so at 59 one minute is left. An end already reached
  // drops out: at 10 the feed still has 50. An audience limit of -5 gives 0, not a negative time.
  expect(timeToNextEnd(feed, FETCHED + now * MINUTE_MS)).toBe(left * MINUTE_MS)
})
