import { expect, test } from 'vitest'
import { announcementContentSchema } from './content.ts'
import { announcementFeedSchema } from './feed.ts'
import { isAllowedAnnouncementUrl } from './links.ts'

const id = '11111111-2222-3333-4444-555555555555'
const now = '2026-10-02T10:00:00Z'
const ru = { title: 'Новое', body: 'я'.repeat(280) }
const strip = {
  format: 'strip',
  locales: { ru },
  assetIds: [],
  audience: { kind: 'all' },
  startsAt: now,
  endsAt: null,
  priority: 0,
  action: { kind: 'https', label: 'Открыть', url: 'https://kelo.example.com/help' },
}

function feed(schemaVersion: number, content: object) {
  return {
    schemaVersion,
    serverNow: now,
    audienceValidUntil: null,
    campaigns: [{ campaignId: id, publishedRevision: 1, content, assets: [] }],
    dismissedCampaignIds: [],
  }
}

test('a version 1 feed reads as version 2, but cannot have an eyebrow', () => {
  const withEyebrow = { ...strip, locales: { ru: { ...ru, eyebrow: 'Скоро' } } }
  const read = (value: object) => announcementFeedSchema.safeParse(value).data

  expect(read(feed(1, strip))).toEqual(feed(2, strip))
  expect(read(feed(2, withEyebrow))).toEqual(feed(2, withEyebrow))
  expect(read(feed(1, withEyebrow))).toBeUndefined()
  expect(read(feed(3, strip))).toBeUndefined()
})

const TOO_MUCH = 'Strip requires short text without media'
const longText = { locales: { ru, en: { title: 'New', body: 'a'.repeat(281) } } }

test.each([
  [longText, [TOO_MUCH]],
  [{ ...longText, format: 'card' }, []],
  [{ endsAt: '2026-10-02T10:00:00.000Z' }, ['End must follow start']],
  [{ assetIds: [id, id] }, ['Duplicate assets', TOO_MUCH]],
  [{ assetIds: [id], locales: { ru: { ...ru, title: ' ' } } }, [expect.stringMatching(/small/)]],
])('applies the content rules once every field is valid (%#)', (change, messages) => {
  const issues = announcementContentSchema.safeParse({ ...strip, ...change }).error?.issues ?? []
  expect(issues.map((issue) => issue.message)).toEqual(messages)
})

test.each([
  ['https://kelo.example.com', true],
  ['https://KELO.example.com:443/help?#', true],
  ['https://kelo.example.com.example.org/', false],
  ['http://kelo.example.com/', false],
  ['https://kelo.example.com:8443/', false],
  ['https://kelo.example.com/help/', false],
  ['https://anna@kelo.example.com/', false],
  ['https://kelo.example.com/?next=a', false],
  ['https://kelo.example.com/#a', false],
  ['not a link', false],
])('the link %s is allowed: %s', (url, allowed) => {
  expect(isAllowedAnnouncementUrl(url)).toBe(allowed)
})
