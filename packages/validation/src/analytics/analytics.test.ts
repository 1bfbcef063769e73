import { expect, test } from 'vitest'
import { z } from 'zod'
import { durationBucket, notesCountBucket, resultsBucket } from './buckets.ts'
import { analyticsClientEventSchema, analyticsEnvelopeSchema } from './envelope.ts'
import { ANALYTICS_EVENTS } from './names.ts'
import { CLIENT_EVENT_PARAMS } from './params.ts'

const id = '11111111-2222-3333-4444-555555555555'
const now = '2026-10-02T10:00:00.000Z'
const shapes: Partial<Record<string, z.ZodObject>> = CLIENT_EVENT_PARAMS

function accepts(event: object): boolean {
  return analyticsClientEventSchema.safeParse({ id, sessionId: id, clientTs: now, ...event })
    .success
}

function example(rule: unknown): unknown {
  if (rule instanceof z.ZodOptional) return example(rule.unwrap())
  if (rule instanceof z.ZodEnum) return rule.options[0]
  return rule instanceof z.ZodBoolean ? true : 'vendor/model-1.5'
}

test('every event takes its own params, not one key more, and no free text', () => {
  expect(new Set(ANALYTICS_EVENTS).size).toBe(ANALYTICS_EVENTS.length)
  for (const name of ANALYTICS_EVENTS) {
    const rules = Object.entries(shapes[name]?.shape ?? {})
    const params = Object.fromEntries(rules.map(([key, rule]) => [key, example(rule)]))
    const event = rules.length > 0 ? { name, params } : { name }

    expect(accepts(event), name).toBe(true)
    expect(accepts(rules.length > 0 ? { name } : { name, params }), name).toBe(false)
    expect(accepts({ ...event, title: 'a' }), name).toBe(false)
    for (const key of [...Object.keys(params), 'title']) {
      const word = key === 'model' ? 'two words' : 'word'
      expect(accepts({ name, params: { ...params, [key]: word } }), `${name}.${key}`).toBe(false)
    }
  }
})

test.each([
  [{ name: 'welcome_choice', params: { choice: 'sign_up' } }, true],
  [{ name: 'agent_query_sent', params: {} }, true],
  [{ name: 'agent_model_selected', params: { model: 'm'.repeat(81) } }, false],
  [{ name: 'calendar_connected' }, false],
  [{ name: 'welcome_shown', clientTs: '2026-10-02T13:00:00+03:00' }, false],
])('the event %j is accepted: %s', (event, accepted) => {
  expect(accepts(event)).toBe(accepted)
})

test('an envelope counts its events without looking into them', () => {
  const context = { appVersion: '1.0.0', os: 'win32', osVersion: '10.0.19045', arch: 'x64' }
  const holds = (count: number) =>
    analyticsEnvelopeSchema.safeParse({
      v: 1,
      installId: id,
      sentAt: now,
      context,
      events: Array(count).fill('not an event'),
    }).success
  expect([0, 1, 50, 51].map(holds)).toEqual([false, true, true, false])
})

test('figures become labels, and what is not a number the lowest', () => {
  expect([Number.NaN, 299.9, 300, 900, 1800, 7199, 7200].map(durationBucket).join(' ')).toBe(
    'lt_5m lt_5m 5_15m 15_30m 30_60m 60_120m gt_120m',
  )
  expect([Number.NaN, 0, 1, 5, 6, 20, 21].map(resultsBucket).join(' ')).toBe(
    '0 0 1_5 1_5 6_20 6_20 gt_20',
  )
  expect(notesCountBucket(0)).toBe('1_5')
})
