import fs from 'node:fs/promises'
import os from 'node:os'
import path from 'node:path'
import { test as base, expect, type Locator } from '@playwright/test'
import { build, preview } from 'vite'

interface View {
  theme?: 'light' | 'dark'
  lang?: 'ru' | 'en'
}

interface Gallery {
  /** Shows `sections/<section>.tsx`, with its fonts loaded. */
  open(section: string, view?: View): Promise<void>
  specimen(title: string): Locator
  /** The values that the section has passed to `report` under this name, oldest first. */
  reported(name: string): Promise<unknown[]>
}

// The application's policy, so that what it would refuse is refused here too.
const POLICY = "default-src 'self'; style-src 'self' 'unsafe-inline'; img-src 'self' data:"

/** Builds the gallery into a temporary folder and serves it on a free port. */
export async function serveGallery(): Promise<{ url: string; close(): Promise<void> }> {
  const outDir = await fs.mkdtemp(path.join(os.tmpdir(), 'kelo-gallery-'))
  const config = {
    configFile: path.join(import.meta.dirname, 'vite.config.ts'),
    logLevel: 'error',
    build: { outDir },
    preview: { host: '127.0.0.1', port: 0, headers: { 'Content-Security-Policy': POLICY } },
  } as const
  await build(config)
  const server = await preview(config)
  const url = server.resolvedUrls?.local[0]
  if (!url) throw new Error('The gallery server has no address')
  return {
    url,
    async close() {
      await server.close()
      await fs.rm(outDir, { recursive: true, force: true })
    },
  }
}

/** Playwright's `test` with a `gallery`. An uncaught error in the page fails the test. */
export const test = base.extend<{ gallery: Gallery }, { galleryUrl: string }>({
  galleryUrl: [
    // biome-ignore lint/correctness/noEmptyPattern: Playwright reads a fixture's needs from this pattern
    async ({}, use) => {
      const server = await serveGallery()
      await use(server.url)
      await server.close()
    },
    { scope: 'worker' },
  ],

  async gallery({ page, galleryUrl }, use) {
    const errors: Error[] = []
    page.on('pageerror', (error) => errors.push(error))
    await use({
      async open(section, view = {}) {
        await page.goto(`${galleryUrl}?${new URLSearchParams({ section, ...view })}`)
        await page.locator('main.gallery').waitFor()
        await page.evaluate(() => document.fonts.ready)
      },
      specimen: (title) => page.getByRole('region', { name: title, exact: true }),
      async reported(name) {
        const reports = await page.evaluate(() => window.galleryReports ?? [])
        return reports.filter((entry) => entry.name === name).map((entry) => entry.value)
      },
    })
    expect(errors).toEqual([])
  },
})

export { expect }
