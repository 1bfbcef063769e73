import fs from 'node:fs'
import path from 'node:path'
import { expect, type Page } from '@playwright/test'
import { mainScreen } from './controls.ts'
import type { RunningKelo } from './kelo.ts'

/** Either of the two dialogs that come before an import. */
export const importDialog = (page: Page) => page.getByRole('dialog', { name: 'Импорт записи' })

/** The floating cards: jobs, the model download and the consent notice. */
export const floatingCard = (page: Page) => page.locator('.dl-card')

export async function dropFile(page: Page, file: string): Promise<void> {
  const dataTransfer = await page.evaluateHandle(
    ({ name, base64 }) => {
      const bytes = Uint8Array.from(atob(base64), (char) => char.charCodeAt(0))
      const transfer = new DataTransfer()
      transfer.items.add(new File([bytes], name))
      return transfer
    },
    { name: path.basename(file), base64: fs.readFileSync(file, 'base64') },
  )
  await mainScreen(page).dispatchEvent('drop', { dataTransfer })
}

export async function confirmImport(page: Page): Promise<void> {
  await importDialog(page)
    .getByRole('button', { name: /^(Расшифровать|Добавить)$/ })
    .click()
}

/** Hands a file over as the system does, and accepts its dialog as it comes. */
export async function importFile(page: Page, { host }: RunningKelo, file: string): Promise<void> {
  await host.openFile(file)
  await confirmImport(page)
  await expect(importDialog(page)).toBeHidden()
}
