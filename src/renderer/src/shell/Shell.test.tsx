import { expect, test } from 'vitest'
import { renderWithApp } from '../../../../test/support/page/startApp.tsx'
import { Shell } from './Shell.tsx'

test('a returning guest arrives in the library', async () => {
  const { view } = await renderWithApp(<Shell />)
  expect(view.getByRole('main').dataset.screen).toBe('library')
})
