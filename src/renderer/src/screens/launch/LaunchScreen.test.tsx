/*
 * Plays the intro's animation events by hand and checks what each one changes in the store and in
 * the count of open modals.
 */
import { fireEvent } from '@testing-library/react'
import { expect, test } from 'vitest'
import { renderWithApp } from '../../../../../test/support/page/startApp.tsx'
import { userModalCount } from '../../components/overlay/modalStack.ts'
import { LaunchScreen } from './LaunchScreen.tsx'

test('the intro is done when its fade begins, and holds back dialogs until it ends', async () => {
  const { view, state } = await renderWithApp(<LaunchScreen />)
  const layer = view.container.firstElementChild ?? document
  // jsdom has no animations, so React listens for the prefixed names.
  const animation = (edge: 'Start' | 'End', animationName: string) =>
    fireEvent(
      layer,
      Object.assign(new Event(`webkitAnimation${edge}`, { bubbles: true }), { animationName }),
    )

  // Neither of these is the fade, so the intro must go on and its layer must stay registered as a
  // modal.
  animation('Start', 'launch-grow')
  animation('End', 'launch-pulse')
  expect([state().introDone, userModalCount()]).toEqual([false, 1])
  animation('Start', 'launch-fade')
  expect([state().introDone, userModalCount()]).toEqual([true, 1])
  // The end of the fade sets `finished`, whose effect cleanup takes the layer off the modal stack.
  animation('End', 'launch-fade')
  expect(userModalCount()).toBe(0)
})
