/*
 * Runs the tray against a scripted desktop and menu bar, and checks what the menu shows and what
 * reaches the window. `setUp` joins the parts: helpers such as `click` and `report` let pending
 * promises settle and return the view of the tray, while calls to the window and the application
 * land in `asked` in the order they came. Requests that need an answer from the page go to
 * `callPage` instead. Labels are Russian because the translator starts in that language.
 */
import { setImmediate as settled } from 'node:timers/promises'
import type { Meeting } from '@kelo/shared-types'
import type { RecordingStatus } from '@kelo/validation'
import { expect, test, vi } from 'vitest'
import { aMeeting } from '../../../test/support/builders.ts'
import { createScriptedDesktop } from '../../../test/support/shell/scriptedDesktop.ts'
import { createScriptedTray } from '../../../test/support/shell/scriptedTray.ts'
import { createGeneration } from '../../shared/generation.ts'
import { createTranslator } from '../texts/translator.ts'
import { createTray, type TrayDeps } from './tray.ts'

async function setUp(platform: NodeJS.Platform = 'darwin') {
  const { desktop, user } = createScriptedDesktop({ platform })
  const { systemTray, user: menuBar } = createScriptedTray()
  const translator = createTranslator()
  const asked: unknown[] = []
  const recordings = createGeneration()
  const newestTitles = vi.fn<TrayDeps['newestTitles']>(async () => [])
  const api = {
    listProjects: vi.fn(async () => ['Sales', 'Без проекта', 'Ops']),
    pickImportFile: vi.fn<TrayDeps['api']['pickImportFile']>(async () => null),
  }
  const callPage = vi.fn<TrayDeps['window']['callPage']>(async () => ({ started: true }))
  const tray = createTray({
    ...desktop,
    systemTray,
    api,
    newestTitles,
    translator,
    untilNextRecording: recordings.current,
    window: {
      callPage,
      focus: () => asked.push('focus'),
      push: (channel, ...[payload]) => void asked.push([channel, payload]),
      sendRecordingCommand: (command) => asked.push(command),
    },
    openMeetingInMain: (id) => asked.push(`meeting ${id}`),
    openFileInMain: (file) => asked.push(`file ${file}`),
    quit: () => asked.push('quit'),
  })
  // `createTray` starts its first rebuild without handing out the promise, so the menu is there
  // only once the lists have resolved.
  await settled()

  /** The tray once it has dealt with what the test has just done. */
  async function after(_done: unknown) {
    // The argument has already run when this function is entered. Its promise is not awaited, so a
    // rebuild that is still blocked cannot hang the test.
    await settled()
    const view = menuBar.tray()
    if (!view) throw new Error('there is no tray')
    return view
  }

  return {
    api,
    newestTitles,
    asked,
    user,
    beginRecording: recordings.next,
    translator,
    callPage,
    after,
    open: () => after(menuBar.openTrayMenu()),
    activate: () => after(menuBar.activateTray()),
    click: (...labels: string[]) => after(menuBar.clickTrayItem(...labels)),
    report: (phase: RecordingStatus['phase'], rest: Partial<RecordingStatus> = {}) =>
      after(tray.onRecordingStatusChanged({ phase, elapsedSec: 0, ...rest })),
  }
}

test('the menu of a fresh launch, which follows a change of language', async () => {
  const { after, translator } = await setUp()

  // `listProjects` returns the default project second, yet the submenu shows it first and once:
  // the tray puts it in front and drops the duplicate.
  expect(await after(null)).toMatchObject({
    tooltip: 'Кело - не записывает',
    menu: [
      '[Кело - не записывает]',
      '-',
      'Начать запись',
      'Проект: Без проекта',
      'Участники: Авто',
      '-',
      'Последние встречи',
      '-',
      'Открыть Кело',
      'Импортировать файл',
      'Выход',
    ],
    submenus: {
      'Проект: Без проекта': ['• Без проекта', 'Sales', 'Ops'],
      'Участники: Авто': ['• Авто', ...'12345678'],
      'Последние встречи': ['[Пока нет встреч]'],
    },
  })
  // The project name is not a translated text, so it stays Russian under an English label.
  expect(await after(translator.setLocale('en'))).toMatchObject({
    tooltip: 'Kelo - not recording',
    menu: expect.arrayContaining(['Start Recording', 'Project: Без проекта']),
  })
})

test('the controls and the image follow the phase, and the Windows theme', async () => {
  const { report, after, user } = await setUp('win32')
  const shown = async (phase: RecordingStatus['phase']) => {
    const { image, menu } = await report(phase)
    // The status line and a separator stand before the controls, and eight entries after them. Of
    // the 11 entries at launch this leaves one, the start command.
    return [image, ...menu.slice(2, -8)]
  }
  const stop = 'Остановить и расшифровать'

  expect(await shown('recording')).toEqual(['black cassette', 'Отменить', 'Пауза', stop])
  expect(await shown('paused')).toEqual(['black cassette', 'Отменить', 'Продолжить', stop])
  // The theme repaints the icon without a new status, and the next report must keep to the white
  // set.
  expect((await after(user.change({ hasDarkTaskbar: true }))).image).toBe('white cassette')
  expect(await shown('processing')).toEqual(['white arch', 'Начать запись'])
})

test('a tick changes the status line and the tooltip, and neither builds nor reads', async () => {
  const { report, api, newestTitles } = await setUp()
  const live = { project: 'deleted meanwhile', participantCount: 2 }
  // This first report changes the shape and the options, so it does build a menu. The mocks are
  // cleared after it, so that only ticks are counted. The project is on no list, which by itself
  // must not cause a rebuild.
  const { menusBuilt } = await report('recording', live)
  vi.clearAllMocks()

  // Fractions are cut, not rounded, so 59.9 shows as 59. Hours do not wrap at a day: 360000
  // seconds are 100 hours.
  for (const [elapsedSec, time] of [
    [59.9, '00:00:59'],
    [3661, '01:01:01'],
    [360_000, '100:00:00'],
  ] as const) {
    const view = await report('recording', { ...live, elapsedSec })
    expect(view).toMatchObject({ menusBuilt, tooltip: `Идёт запись · ${time}` })
    expect(view.menu[0]).toBe(`[Идёт запись · ${time}]`)
  }
  expect([...newestTitles.mock.calls, ...api.listProjects.mock.calls]).toEqual([])
})

test('picks show at once and follow the window; only the project outlives a recording', async () => {
  const { report, click, open, api, asked, callPage } = await setUp()
  // Takes the project and participant entries by their distance from the end, because the number
  // of controls before them changes with the phase.
  const picks = ({ menu }: { menu: string[] }) => menu.slice(-8, -6).join(', ')

  const live = { project: 'Sales', participantCount: 7 }
  expect(picks(await report('recording', live))).toBe('Проект: Sales, Участники: 7')
  expect(picks(await click('Проект', 'Ops'))).toBe('Проект: Ops, Участники: 7')
  // The report names no project, so the picked `Ops` stays. Its count is null rather than absent,
  // and so replaces 7 with the automatic one.
  expect(picks(await report('recording', { participantCount: null }))).toMatch(/Ops, .*Авто/)
  await click('Участники', '4')
  expect(picks(await report('paused'))).toBe('Проект: Ops, Участники: 4')
  // Processing has the idle shape, so leaving `paused` drops the count of 4 but keeps the project.
  expect(picks(await report('processing'))).toBe('Проект: Ops, Участники: Авто')
  expect(asked).toEqual([
    ['kelo:trayUpdateProject', 'Ops'],
    ['kelo:trayUpdateParticipantCount', 4],
  ])

  // "Ops" is deleted while the menu is open.
  api.listProjects.mockResolvedValue(['Sales'])
  // Start reads the project list anew, so the deleted name gives way to the default. That does not
  // rebuild the menu, which is why the next step can still click `Ops`.
  await click('Начать запись')
  expect(callPage.mock.lastCall?.[1]).toMatchObject({ project: 'Без проекта' })
  await click('Проект', 'Ops')
  expect(asked.at(-1)).toEqual(['kelo:trayUpdateProject', 'Без проекта'])
  expect(picks(await open())).toBe('Проект: Без проекта, Участники: Авто')
})

test('the menu names the project that was chosen last, in the window or here, without being opened', async () => {
  const { report, click, callPage } = await setUp()
  // Pairs the label in the menu with the options sent to the page; both must name the same
  // project.
  const startsIn = async () => {
    const { menu } = await click('Начать запись')
    return [menu[3], callPage.mock.lastCall?.[1]]
  }
  const project = (name: string) => [`Проект: ${name}`, { project: name, participantCount: null }]

  await report('idle', { project: 'Sales' })
  expect(await startsIn()).toEqual(project('Sales'))
  await click('Проект', 'Ops')
  expect(await startsIn()).toEqual(project('Ops'))
  // The last report said `Sales`, so this one counts as a change and rebuilds the menu, although
  // `Ops` was picked in between.
  await report('idle', { project: 'Без проекта' })
  expect(await startsIn()).toEqual(project('Без проекта'))
})

test('lists the five newest meetings on one line each, and survives lists that fail', async () => {
  const { api, newestTitles, open } = await setUp()
  // A title may take 40 UTF-16 units, the ellipsis included: 40 letters fit, and 41 become 39 and
  // an ellipsis. The `c` title has 42 units, and a cut at 39 would halve an emoji, so only its 38
  // letters remain.
  const titles = ['a'.repeat(40), 'b'.repeat(41), `${'c'.repeat(38)}😀😀`, 'R&D', 'e', 'f']
  // Honours `count`, so the absence of `f` shows that the tray asks for five titles.
  newestTitles.mockImplementation(async (count) =>
    titles.slice(0, count).map((title) => aMeeting({ title })),
  )

  expect((await open()).submenus['Последние встречи']).toEqual([
    'a'.repeat(40),
    `${'b'.repeat(39)}…`,
    `${'c'.repeat(38)}…`,
    'R&D',
    'e',
  ])

  newestTitles.mockRejectedValue(new Error('locked'))
  api.listProjects.mockRejectedValue(new Error('locked'))
  expect((await open()).submenus).toMatchObject({
    'Последние встречи': ['[Пока нет встреч]'],
    'Проект: Без проекта': ['• Без проекта'],
  })
})

test('a slow rebuild does not put an older menu back', async () => {
  const { newestTitles, open, report, after } = await setUp()
  const slow = Promise.withResolvers<Meeting[]>()
  // The first read hangs and later ones answer at once, so the rebuild for `recording` overtakes
  // the one that opening the menu began.
  newestTitles.mockReturnValueOnce(slow.promise).mockResolvedValue([aMeeting({ title: 'New' })])

  await open()
  const newest = await report('recording')

  expect(await after(slow.resolve([]))).toEqual(newest)
})

// The second value only completes the test's name. On macOS the page is asked, and in every row
// but `started: true` the window comes forward. On Windows the window comes forward without
// asking, so the last answer is not used.
test.each<[NodeJS.Platform, string, () => Promise<unknown>, string[]]>([
  ['darwin', 'starts', async () => ({ started: true }), []],
  ['darwin', 'declines', async () => ({ started: false }), ['focus']],
  ['darwin', 'has no entry', async () => undefined, ['focus']],
  ['darwin', 'fails', () => Promise.reject(new Error('gone')), ['focus']],
  ['win32', 'would start', async () => ({ started: true }), ['focus']],
])('Start on %s, when the page %s', async (platform, _, answer, expected) => {
  const { click, callPage, asked } = await setUp(platform)
  callPage.mockImplementation(answer)

  await click('Начать запись')

  expect(asked).toEqual(expected)
  expect(callPage).toHaveBeenCalledTimes(platform === 'darwin' ? 1 : 0)
})

test('Cancel discards only on a yes, and a second click replaces the box of the first', async () => {
  const { report, click, after, user, asked } = await setUp()
  await report('recording')

  // A no, a dialog that fails and two boxes left open: none of them may cancel. The fourth click
  // replaces the box of the third.
  for (const answer of [false, { fail: 'no dialog' }, 'hold', 'hold'] as const) {
    user.willAnswer('confirm', answer)
    await click('Отменить')
  }
  expect([user.seen().dialogs.length, asked]).toEqual([4, []])

  await after(user.answerHeld('confirm', true))
  expect(asked).toEqual(['cancel'])
  // Only the newest box was still open, so a second answer finds none, and `cancel` was sent once.
  expect(() => user.answerHeld('confirm', true)).toThrow('no confirm dialog is open')
})

test('a yes to Cancel does not count for a recording that has begun since', async () => {
  const { report, click, after, user, beginRecording, asked } = await setUp()
  await report('recording')
  user.willAnswer('confirm', 'hold')
  await click('Отменить')
  // Moves the generation on while the box is open, so the yes that follows belongs to an earlier
  // recording.
  beginRecording()
  await after(user.answerHeld('confirm', true))
  expect(asked).toEqual([])
})

test('a click that does not ask for the menu brings the window forward', async () => {
  const { activate, asked } = await setUp('win32')

  await activate()

  expect(asked).toEqual(['focus'])
})

test('an import shows the window for a file or a failure, but not for a cancelled picker', async () => {
  const { click, api, asked } = await setUp()
  api.pickImportFile
    .mockResolvedValueOnce(null)
    .mockResolvedValueOnce({ path: '/a.mp4', name: 'a.mp4' })
    .mockRejectedValueOnce(new Error('no dialog'))

  // The clicks run one after another, each taking the next scripted outcome. The cancelled picker
  // leaves no entry in `asked`.
  for (let time = 0; time < 3; time += 1) await click('Импортировать файл')

  expect(asked).toEqual(['file /a.mp4', 'focus'])
})
