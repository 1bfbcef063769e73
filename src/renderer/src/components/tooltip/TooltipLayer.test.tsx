/*
 * Drives the mounted layer with DOM events and fake timers, and reads the result from the `.tip`
 * element in the document. `moveTo` remembers the last hovered element in `under`, so a move sends
 * pointerout with its related target and then pointerover, in the order a browser does. `hover`
 * adds the 400 ms that a cold layer waits before it shows a hint. `beforeEach` clears `under`,
 * because an element left from an earlier test would receive the first pointerout.
 */
import { act, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { TooltipLayer } from './TooltipLayer.tsx'
import { tip, tipIfClipped, tipLabel, tipReason } from './tip.ts'

const FRAME_MS = 16

const plate = () => document.querySelector('.tip')
const shown = () => plate()?.textContent ?? null
/**
 * The timers change React state, so they have to run inside `act`, or the plate might not be
 * updated when the next line reads it.
 */
const wait = (ms: number) => act(() => void vi.advanceTimersByTime(ms))

let under: Element | null
function moveTo(next: Element | null) {
  if (under) fireEvent.pointerOut(under, { relatedTarget: next })
  if (next) fireEvent.pointerOver(next)
  under = next
}

function hover(owner: Element) {
  moveTo(owner)
  wait(400)
}

function setUp() {
  render(
    <>
      <button type="button" {...tip('Copy')}>
        A
      </button>
      <button type="button" {...tip('Search', { kbd: '⌘K' })}>
        B
      </button>
      <span style={{ textOverflow: 'ellipsis' }} {...tipIfClipped('Long')}>
        C
      </span>
      <TooltipLayer />
    </>,
  )
  return { a: screen.getByText('A'), b: screen.getByText('B'), clipOnly: screen.getByText('C') }
}

beforeEach(() => {
  under = null
  vi.useFakeTimers()
})
afterEach(() => void vi.useRealTimers())

test('a hint without a text adds no attribute, not even an empty name', () => {
  for (const hint of [tip, tipLabel, tipReason, tipIfClipped]) expect(hint('')).toEqual({})
})

test('the first hint waits and fades in, the next comes at once, until the layer has cooled', () => {
  const { a, b } = setUp()
  moveTo(a)
  wait(399)
  expect(shown()).toBeNull()
  wait(1)
  expect([shown(), plate()?.className]).toEqual(['Copy', 'tip anim'])

  moveTo(null)
  wait(99)
  expect(shown()).toBe('Copy')
  wait(1)
  expect(shown()).toBeNull()

  moveTo(b)
  // The last hide was a natural one and no time has passed since, so the plate comes without a
  // wait and without `anim`. `textContent` joins the hint and its key.
  expect([shown(), plate()?.className]).toEqual(['Search⌘K', 'tip'])

  moveTo(null)
  // The plate hides after the 100 ms grace, which leaves 600 ms of cooling, more than the 500 ms
  // the layer stays warm.
  wait(700)
  moveTo(a)
  expect(shown()).toBeNull()
})

test('the pointer can cross to the plate, and rest and press on it', () => {
  hover(setUp().a)
  moveTo(null)
  // 50 ms is within the 100 ms grace, and reaching the plate cancels that timer, so the long wait
  // below hides nothing.
  wait(50)
  moveTo(plate())
  fireEvent.pointerDown(plate() ?? document.body)
  wait(500)
  expect(shown()).toBe('Copy')
  moveTo(null)
  expect(shown()).toBeNull()
})

test.each<[string, (owner: Element) => unknown]>([
  ['a press', (owner) => fireEvent.pointerDown(owner)],
  ['Escape', (owner) => fireEvent.keyDown(owner, { key: 'Escape' })],
  ['a scroll around the owner', () => fireEvent.scroll(document.body)],
  ['a resize', () => fireEvent.resize(window)],
])('%s dismisses the hint, and the next one waits again', (_, dismiss) => {
  const { a, b } = setUp()
  hover(a)
  dismiss(a)
  expect(shown()).toBeNull()
  // A dismissal does not record a hide time, so the layer is cold again and `b` must wait its full
  // 400 ms.
  moveTo(b)
  expect(shown()).toBeNull()
})

test('a pressed owner stays silent until the pointer has left it', () => {
  const { a } = setUp()
  moveTo(a)
  fireEvent.pointerDown(a)
  // This moves from `a` to `a`: the related target lies within the owner, so it does not count as
  // leaving and the silence holds.
  hover(a)
  expect(shown()).toBeNull()
  moveTo(null)
  hover(a)
  expect(shown()).toBe('Copy')
})

test('only a focus that follows a navigation key shows a hint', () => {
  const { a, b } = setUp()
  fireEvent.keyDown(document.body, { key: 'Tab' })
  // One millisecond past the 300 ms in which a focus still counts as caused by the key.
  wait(301)
  act(() => b.focus())
  expect(shown()).toBeNull()

  fireEvent.keyDown(b, { key: 'Tab' })
  act(() => a.focus())
  expect(shown()).toBe('Copy')
  act(() => a.blur())
  expect(shown()).toBeNull()
})

test('the plate follows its owner’s text and goes with it', () => {
  const { a } = setUp()
  hover(a)
  a.setAttribute('data-tip', 'Copied')
  wait(FRAME_MS)
  expect(shown()).toBe('Copied')
  a.removeAttribute('data-tip')
  wait(FRAME_MS)
  expect(shown()).toBeNull()
})

test('a clip-only hint shows just while its text is cut, and keeps no other plate up', () => {
  const { a, clipOnly } = setUp()
  hover(a)
  // Leaving `a` starts its grace and `clipOnly` has nothing to show, so the old plate goes when
  // the 100 ms run out.
  hover(clipOnly)
  expect(shown()).toBeNull()

  const scrollWidth = vi.spyOn(clipOnly, 'scrollWidth', 'get').mockReturnValue(300)
  moveTo(null)
  hover(clipOnly)
  expect(shown()).toBe('Long')
  scrollWidth.mockReturnValue(0)
  wait(FRAME_MS)
  expect(shown()).toBeNull()
})
