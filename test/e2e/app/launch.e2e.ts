/*
 * Covers how the application starts: what it was opened with, a second copy, the window's colours,
 * development switches, and files that cannot be read. The tests use launch where a running
 * application is expected, and start where the process should exit by itself, judging the latter
 * by its exit code and log. Several prepare or damage the profile folder beforehand, then check
 * that the start left it as it was.
 */
import fs from 'node:fs'
import path from 'node:path'
import type { Page } from '@playwright/test'
import { withoutUi } from '../support/barePage.ts'
import { seedDocument } from '../support/meetings.ts'
import { expect, test } from '../support/test.ts'

/** Subscribes late, beside the UI, and gives what has arrived since. */
async function listenForFiles(page: Page) {
  const files = await page.evaluateHandle(() => {
    const received: string[] = []
    window.keloCapture?.onOpenFileFromDock((file) => received.push(file))
    return received
  })
  return () => files.jsonValue()
}

// Without the interface, nothing but the test's own subscription takes the opened files.
test.beforeEach(({ page }) => withoutUi(page))

// Of the two files opened before the window, only the later one is delivered, and the command-line
// argument is not taken as a file here. Files and links both bring the window forward, which is
// what the counter follows from 1 to 3.
test('on macOS, a link and a file from before the window reach a page that subscribes late', async ({
  kelo,
  page,
}) => {
  const { host } = await kelo.launch({
    args: ['/ignored.mp3'],
    openedAtStart: [{ file: '/first.mp3' }, { url: 'kelo://open' }, { file: '/second.mp3' }],
  })
  await expect.poll(host.window).toMatchObject({ timesBroughtForward: 1 })
  const files = await listenForFiles(page)

  await host.closeWindow()
  await host.openFile('/third.mp3')
  await expect.poll(files).toEqual(['/second.mp3', '/third.mp3'])
  expect(await host.window()).toMatchObject({ visible: true, timesBroughtForward: 2 })

  await host.openUrl('kelo://anything?at=all')
  await expect.poll(host.window).toMatchObject({ timesBroughtForward: 3 })
})

test('on Windows, a second launch hands over its file and leaves the recordings alone', async ({
  kelo,
  page,
}) => {
  // The flag is passed over, and the first argument that names a file is opened.
  const { host } = await kelo.launch({ platform: 'win32', args: ['--flag', '/first.mp3'] })
  const files = await listenForFiles(page)
  const recording = path.join(kelo.stoppedDir, 'unsaved.wav')
  fs.mkdirSync(path.dirname(recording), { recursive: true })
  // It looks like a leftover of an earlier run; the second process must not clean it up while the
  // first is alive.
  fs.writeFileSync(recording, '')
  await host.closeWindow()

  // The relative name has to be resolved against the second process's folder, not that of the
  // first.
  const second = kelo.start({ platform: 'win32', args: ['call.mp3'], cwd: kelo.downloadsDir })

  expect(await second.exited).toBe(0)
  await expect
    .poll(files)
    .toEqual([path.resolve('/first.mp3'), path.join(kelo.downloadsDir, 'call.mp3')])
  expect(await host.window()).toMatchObject({ visible: true })
  expect(fs.existsSync(recording)).toBe(true)
})

test('the next window is painted in the theme that the page reported', async ({ kelo, page }) => {
  const first = await kelo.launch({ platform: 'win32' })
  expect(await first.host.window()).toMatchObject({ backgroundColor: '#1c1811' })

  await first.bridge.keloWindow.setTitleBarTheme({ theme: 'light', mode: 'system' })
  expect(await first.host.window()).toMatchObject({ titleBarOverlay: { color: '#fdfbf7' } })
  const origin = new URL(page.url()).origin
  // Killed rather than quit, so the reported theme must already have been stored.
  await first.kill()

  // Started without the Windows platform, so no title bar overlay is expected, only the light
  // background.
  const { host } = await kelo.launch({ prefersDark: false })
  expect(await host.window()).toMatchObject({
    backgroundColor: '#fdfbf7',
    titleBarOverlay: undefined,
  })
  // The browser keeps storage by origin; another origin at the next launch would lose what the
  // page had saved.
  expect(new URL(page.url()).origin).toBe(origin)
})

test('a packaged build ignores the development switches', async ({ kelo }) => {
  const env = { KELO_E2E_SEED: '1', KELO_MODELS_BASE_URL: 'https://elsewhere.example.com' }
  const build = { modelsBaseUrl: 'https://models.example.com' }
  // The unpackaged run is the control: it shows that the seed switch works, so its absence below
  // comes from packaging.
  const unpackaged = await kelo.launch({ env, build })
  expect(await unpackaged.host.hasGlobal('__keloE2eSeedNote')).toBe(true)
  await unpackaged.quit()

  const { host, bridge } = await kelo.launch({
    isPackaged: true,
    build,
    env: { ...env, KELO_DEV_SERVER_URL: 'http://127.0.0.1:1/' },
  })
  await bridge.kelo.openExternal('licenses:models')

  expect(await host.hasGlobal('__keloE2eSeedNote')).toBe(false)
  expect(await host.window()).toMatchObject({ url: 'app://kelo/index.html' })
  // The address comes from the build, not from the environment variable that names another site.
  expect((await host.seen()).openedUrls).toEqual(['https://models.example.com/LICENSES'])
})

test('a start that cannot open the index says so and exits', async ({ kelo }) => {
  // A folder under the index's name cannot be opened as a file.
  fs.mkdirSync(path.join(kelo.userData, 'index.db'), { recursive: true })

  const main = kelo.start()

  expect(await main.exited).toBe(1)
  expect(main.log()).toContain(
    `Не удалось запустить Кело: ${path.join(kelo.userData, 'logs', 'kelo-crash.log')}`,
  )
})

test('a start that cannot read the settings says so, and touches and sends nothing', async ({
  kelo,
  backend,
}) => {
  const file = path.join(kelo.userData, 'settings.json')
  fs.mkdirSync(file, { recursive: true })

  const main = kelo.start({ settings: 'first run' })

  expect(await main.exited).toBe(1)
  expect(main.log()).toContain(`Не удалось запустить Кело: Файл настроек «${file}» не читается`)
  // No meetings folder and no requests: the start gave up before it set up the archive or reached
  // the backend.
  expect(fs.readdirSync(kelo.userData)).not.toContain('meetings')
  expect(backend.requests()).toEqual([])
})

// Filling runs from the offset to the end of the file: from 4096 the first 4096 bytes survive,
// from 0 none do.
for (const [damage, start] of [
  ['its pages', 4096],
  ['its header', 0],
] as const) {
  test(`an archive with ${damage} damaged is left alone, and a new one begins without it`, async ({
    kelo,
  }) => {
    const app = await kelo.launch()
    await seedDocument(kelo, app, { title: 'План', text: 'Цели' })
    // Quitting first lets the index be closed before it is read and damaged.
    await app.quit()
    const index = path.join(kelo.userData, 'index.db')
    const damaged = fs.readFileSync(index).fill('x', start)
    fs.writeFileSync(index, damaged)

    const main = kelo.start()

    expect(await main.exited).toBe(1)
    expect(main.log()).toContain(`Архив Кело не читается: Файл «${index}» повреждён`)
    expect(main.log()).toContain(`лежат в папке «${kelo.meetingsDir}»`)
    // The damaged file must stay byte for byte as it was, for whoever wants to recover it.
    expect(fs.readFileSync(index).equals(damaged)).toBe(true)

    const texts = () => fs.globSync('**/*.md', { cwd: kelo.meetingsDir })
    const before = texts()
    fs.renameSync(index, kelo.scratch('index.db'))
    const { bridge } = await kelo.launch()
    expect(await bridge.kelo.listMeetings()).toEqual([])
    // The new archive starts empty, and the texts of the old meetings are neither taken in nor
    // removed.
    expect(texts()).toEqual(before)
  })
}
