/*
 * Checks the badges and the bar's fill: no progress means no bar, 0 still shows a 3% sliver, 42.5
 * reads as 43%, and an error hides both badges and fills the bar.
 */
import { render } from '@testing-library/react'
import { expect, test } from 'vitest'
import { ProgressCard } from './ProgressCard.tsx'

test.each([
  [{}, '', undefined],
  [{ progress: 0, queuedCount: 0 }, '0%', 'scaleX(0.03)'],
  [{ progress: 42.5, queuedCount: 1 }, '43%+1', 'scaleX(0.425)'],
  [{ progress: 42.5, queuedCount: 1, error: true }, '', 'scaleX(1)'],
])('with %j the badges read "%s" and the fill is %s', (props, badges, fill) => {
  const { container } = render(<ProgressCard label="Working" {...props} />)
  expect(container.textContent).toBe(`Working${badges}`)
  expect(container.querySelector<HTMLElement>('.prog-card-track > *')?.style.transform).toBe(fill)
})
