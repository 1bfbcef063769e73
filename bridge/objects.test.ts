import { expect, test, vi } from 'vitest'
import { createMemoryLine } from '../test/support/shell/memoryLine.ts'
import { createBridgeObjects } from './objects.ts'

function setUp(launchArguments?: string[]) {
  const { transport, push } = createMemoryLine('app://kelo', launchArguments)
  return { ...createBridgeObjects(transport), push }
}

test('each subscription gets every push until it ends, and none from before', () => {
  const { keloCapture, push } = setUp()
  const listener = vi.fn()
  push('kelo:trayUpdateParticipantCount', 2)

  const endFirst = keloCapture.onTrayUpdateParticipantCount(listener)
  keloCapture.onTrayUpdateParticipantCount(listener)
  push('kelo:trayUpdateParticipantCount', null)
  endFirst()
  endFirst()
  push('kelo:trayUpdateParticipantCount', 3)
  keloCapture.onTrayRequestStop(listener)
  push('kelo:trayRequestStop')

  expect(listener.mock.calls).toStrictEqual([[null], [null], [3], []])
})

test.each([
  ['kelo:openFileFromDock', 'onOpenFileFromDock'],
  ['kelo:openMeeting', 'onOpenMeeting'],
] as const)('%s waits for a subscriber, in order and once', (channel, member) => {
  const { keloCapture, push } = setUp()
  const [first, second, third] = [vi.fn(), vi.fn(), vi.fn()]
  push(channel, 'a')
  push(channel, 'b')

  const ends = [keloCapture[member](first), keloCapture[member](second)]
  push(channel, 'c')
  for (const end of ends) end()
  push(channel, 'd')
  keloCapture[member](third)

  expect(first.mock.calls.flat()).toEqual(['a', 'b', 'c'])
  expect(second.mock.calls.flat()).toEqual(['c'])
  expect(third.mock.calls.flat()).toEqual(['d'])
})

test('knows the first-run language, the platform and a dropped file without asking', () => {
  const { keloLocale, keloCapture } = setUp(['--lang=de', '--kelo-system-locale=en'])
  expect(keloLocale.systemLocale).toBe('en')
  expect(setUp().keloLocale.systemLocale).toBeUndefined()
  expect(keloCapture.platform).toBe('linux')
  expect(keloCapture.getPathForFile(new File([], 'a.wav'))).toBe('/dropped/a.wav')
})
