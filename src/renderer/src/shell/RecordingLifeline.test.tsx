/*
 * Mounts views that throw on a given state change inside the recording boundary, and checks what
 * the user can still do. The small views draw nothing until the state reaches their trigger, so
 * the throw comes in a later render, once the app is running.
 */
import { act, screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { RECORDER_API } from '../../../../test/support/page/recordingApp.ts'
import { renderWithApp } from '../../../../test/support/page/startApp.tsx'
import { useAppState } from '../state/useApp.ts'
import { RecordingLifeline } from './RecordingLifeline.tsx'

function BrokenSearch() {
  if (useAppState((state) => state.route === 'search')) throw new Error('cannot draw')
  return null
}

function BrokenAgent() {
  if (useAppState((state) => state.agentOpen)) throw new Error('cannot draw')
  return null
}

test('a recording can still be stopped and saved after a view has thrown', async () => {
  // The transcribe call returns a promise that does not settle: the test checks that stopping
  // hands the recording over, without waiting for a transcript.
  const { actions, kelo } = await renderWithApp(
    <RecordingLifeline>
      <BrokenSearch />
    </RecordingLifeline>,
    { api: { ...RECORDER_API, transcribe: () => new Promise(() => {}) } },
  )
  await act(async () => actions.startRecording())
  act(() => actions.go('search'))

  await act(async () => screen.getByRole('button', { name: 'Остановить и расшифровать' }).click())
  expect(kelo.transcribe).toHaveBeenCalledOnce()
})

test.each([1024, 640])('a view that throws leaves a way back (at %i pixels)', async (width) => {
  vi.stubGlobal('innerWidth', width)
  const { actions } = await renderWithApp(
    <RecordingLifeline>
      <BrokenSearch />
      <BrokenAgent />
      <p>Библиотека</p>
    </RecordingLifeline>,
  )
  // The agent round fails if the way back merely clears the error: with agentOpen still true,
  // BrokenAgent would throw again in the next render and the alert would return.
  for (const openBrokenView of [() => actions.go('search'), actions.toggleAgent]) {
    act(openBrokenView)
    expect(screen.getByRole('alert').textContent).toContain('не открылся')

    act(() => screen.getByRole('button', { name: 'Открыть библиотеку' }).click())
    expect(screen.getByText('Библиотека')).toBeDefined()
    expect(screen.queryByRole('alert')).toBeNull()
  }
})
