/*
 * Guards the split that keeps frequent updates cheap: a tick of the clock or a new note may redraw
 * only the component that shows it. The test starts a recording in the whole shell, forgets the
 * calls made so far, changes both values and expects no further call of the spied hooks.
 */
import { act, screen } from '@testing-library/react'
import { expect, onTestFinished, test, vi } from 'vitest'
import { RECORDER_API } from '../../../../../test/support/page/recordingApp.ts'
import { renderWithApp } from '../../../../../test/support/page/startApp.tsx'
import { Shell } from '../../shell/Shell.tsx'
import { setRecordingNotes } from '../../state/recording/recordingNotes.ts'
import { useAppState } from '../../state/useApp.ts'
import { useRecordingLayout } from './useRecordingLayout.ts'

// The shell's components and the screen's all call one of these hooks whenever they are drawn.
vi.mock('../../state/useApp.ts', { spy: true })
vi.mock('./useRecordingLayout.ts', { spy: true })

test('neither the clock nor a note redraws the shell or the screen', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const { actions } = await renderWithApp(<Shell />, { api: RECORDER_API })
  await act(async () => actions.startRecording())
  // Proves that the spy sees the screen's calls; without this, the negative checks below could
  // pass for nothing.
  expect(useRecordingLayout).toHaveBeenCalled()
  // Clears the recorded calls only, so the spied hooks go on working.
  vi.clearAllMocks()

  act(() => vi.advanceTimersByTime(3000))
  act(() => setRecordingNotes([{ id: 'n', text: 'бюджет', atSec: 1 }]))

  expect(screen.getByText('00:03').closest('[role=status]')).toBeNull()
  expect(screen.getByRole('textbox', { name: 'Заметки' }).textContent).toContain('бюджет')
  expect(useAppState).not.toHaveBeenCalled()
  expect(useRecordingLayout).not.toHaveBeenCalled()
})
