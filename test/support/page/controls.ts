import { fireEvent, screen } from '@testing-library/react'
import { settle } from './startApp.tsx'

export const button = (name: string | RegExp) =>
  screen.getByRole<HTMLButtonElement>('button', { name })

export const alertText = () => screen.queryByRole('alert')?.textContent

/** Clicks a control, and waits for the requests that this starts to be answered. */
export async function press(name: string | RegExp, role = 'button'): Promise<void> {
  fireEvent.click(screen.getByRole(role, { name }))
  await settle()
}
