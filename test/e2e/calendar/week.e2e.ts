/*
 * Drives the calendar's week view in a browser and checks what a user can see, reach and open
 * there. A test launches the app, hands it events through its bridge and then works the screen
 * with the helpers of calendarScreen. Events are placed in last week, so that they are past at any
 * hour, except in the time zone tests, which read their dates from the open week. Where overlap or
 * scrolling matters, the tests measure boxes in pixels instead of looking at text.
 */
import fs from 'node:fs'
import { formatDate } from '../../../src/shared/meetings/meetingDate.ts'
import { anEvent } from '../../support/calendar/events.ts'
import { expectAccessible } from '../support/accessibility.ts'
import { importDialog } from '../support/imports.ts'
import { openMeeting, seedMeeting } from '../support/meetings.ts'
import { expect, test } from '../support/test.ts'
import { calendarScreen, lastWeek } from './screen.ts'

test('a hostile event is all text, and only its web addresses can be opened', async ({
  kelo,
  page,
  calendars,
}) => {
  const { bridge, host } = await kelo.launch()
  const markup = '<img src=https://example.org/x onerror=alert(1)><b>жирно</b>'
  const hostile = `${markup} javascript:alert(1) file:///etc/passwd data:text/html,x`
  const description = '<script>alert(1)</script> javascript:alert(1) file:///etc/passwd data:,x\n'
  await calendars.connectFeed(bridge.keloCalendar, [
    anEvent({
      start: lastWeek(1, 10),
      minutes: 120,
      title: hostile,
      location: hostile,
      attendees: [{ name: hostile, email: 'guest@example.com' }],
      description: `${description}План: http://example.com/a, звонок (https://zoom.us/j/1).`,
    }),
  ])
  const { open, goToLastWeek, select, popover } = calendarScreen(page)
  await open()
  // The list is filled from here on, after the screen has opened. A data: address has the origin
  // "null", so it would be caught as well as a foreign host.
  const requests: string[] = []
  const { origin } = new URL(page.url())
  page.on('request', (request) => {
    // The page's own files may still be on their way.
    if (new URL(request.url()).origin !== origin) requests.push(request.url())
  })

  await goToLastWeek()
  await select('жирно')
  // The same string is the title, the location and the name of the one guest, hence three exact
  // matches. Fewer would mean that one of them was parsed as markup or cut.
  await expect(popover.getByText(hostile, { exact: true })).toHaveCount(3)
  await expect(popover).toContainText(description)
  // Not even an anchor may be there: the links below are some other element, so the page itself
  // has nothing to follow.
  await expect(
    page.locator(':is(.cal-grid, .anchored-popover) :is(a, b, img, script)'),
  ).toHaveCount(0)

  const links = popover.locator('.cal-outside-link')
  // The call comes first, then the addresses of the description in their order. The bracket and
  // the full stop after the second one are not part of it, and the javascript:, file: and data:
  // texts give no link.
  await expect(links).toHaveText([
    'Присоединиться к звонку',
    'http://example.com/a',
    'https://zoom.us/j/1',
  ])
  for (const link of await links.all()) await link.click()
  // The links are clicked from top to bottom, so the call's address is opened first and again as
  // the third. They reach the host, which is why the page's own list of requests stays empty.
  await expect
    .poll(async () => (await host.seen()).openedUrls)
    .toEqual(['https://zoom.us/j/1', 'http://example.com/a', 'https://zoom.us/j/1'])
  expect(requests).toEqual([])
})

test('a popover hands the focus back, but neither scrolls for it nor takes it from a dialog', async ({
  kelo,
  page,
  calendars,
}) => {
  const { bridge, host } = await kelo.launch({ theme: 'dark' })
  // The feed lists Tuesday before Monday and the all-day event last, so the Tab order checked
  // below can't simply be the order of the feed.
  await calendars.connectFeed(bridge.keloCalendar, [
    anEvent({ title: 'Вторник', start: lastWeek(1, 9), attendees: [{ email: 'a@example.com' }] }),
    anEvent({ title: 'Понедельник', start: lastWeek(0, 15) }),
    anEvent({ title: 'Отпуск', start: formatDate(new Date(lastWeek(4, 12))) }),
  ])
  const { openLastWeek, grid, button, block, popover, select } = calendarScreen(page)
  await openLastWeek()

  await button('Календари').focus()
  // Tab goes from the toolbar to the scrolling grid itself, then to the all-day event, and then
  // through the timed events by day.
  for (const stop of [grid, block('Отпуск'), block('Понедельник'), block('Вторник')]) {
    await page.keyboard.press('Tab')
    await expect(stop).toBeFocused()
  }
  await select('Вторник')
  await expect(button('Закрыть')).toBeFocused()
  await expectAccessible(popover)

  // Scrolling to the end of the day closes the popover. The focus returns to the 9:00 block, which
  // is now out of view, and must not pull the grid back to it.
  await grid.evaluate((scroller) => scroller.scrollTo({ top: scroller.scrollHeight }))
  await expect(popover).toBeHidden()
  await expect(block('Вторник')).toBeFocused()
  await expect(block('Вторник')).not.toBeInViewport()

  await select('Понедельник')
  await page.getByRole('heading', { level: 1 }).click()
  await expect(popover).toBeHidden()

  await select('Понедельник')
  // The file has to exist before the host is told to open it. The import dialog then takes over
  // from an open popover, and the focus must end up inside the dialog, not on the block behind it.
  fs.writeFileSync(kelo.scratch('note.md'), 'Текст')
  await host.openFile(kelo.scratch('note.md'))
  await expect(popover).toBeHidden()
  await expect(importDialog(page).locator(':focus')).toBeVisible()
})

test('all-day events come and go without moving the hours or closing what is open', async ({
  kelo,
  page,
  calendars,
}) => {
  const app = await kelo.launch()
  const { keloCalendar } = app.bridge
  const monday = formatDate(new Date(lastWeek(0, 12)))
  const trips = Array.from({ length: 5 }, () => anEvent({ title: 'Выезд', start: monday }))
  await calendars.connectFeed(keloCalendar, trips, { name: 'Поездки' })
  await calendars.connectFeed(keloCalendar, [anEvent({ title: 'Ретро', start: lastWeek(1, 8) })])
  const call = await seedMeeting(kelo, app, { title: 'Звонок', startedAtMs: lastWeek(1, 12) })
  await page.reload()
  const { openLastWeek, grid, block, select, popover, button } = calendarScreen(page)
  const head = page.locator('.cal-grid-head')
  /** How far a block stands below the days and the all-day events, in hours. */
  const hoursBelowHead = (name: string) =>
    expect.poll(async () => {
      const [below, above] = await Promise.all([block(name).boundingBox(), head.boundingBox()])
      return Math.round(((below?.y ?? 0) - (above?.y ?? 0) - (above?.height ?? 0)) / 48)
    })

  await openLastWeek()
  // The 8:00 event touches the head, so the week has opened scrolled to that hour, with five
  // all-day events above it.
  await hoursBelowHead('Ретро').toBe(0)

  await select('Ретро')
  // Three more all-day events arrive while a popover is open. If they made the grid scroll, the
  // popover would close.
  await calendars.connectFeed(keloCalendar, trips.slice(0, 3), { name: 'Отпуска' })
  await expect(block(/Отпуска/)).toHaveCount(3)
  await expect(popover).toBeVisible()

  await grid.evaluate((scroller) => scroller.scrollTo({ top: scroller.scrollHeight }))
  await button('Календари').click()
  const shown = page.getByRole('checkbox', { name: /Поездки/ })
  await shown.click()
  await expect(block(/Поездки/)).toHaveCount(0)
  await shown.click()
  await expect(block(/Поездки/)).toHaveCount(5)
  const hiddenBelow = ({ scrollHeight, scrollTop, clientHeight }: Element) =>
    scrollHeight - scrollTop - clientHeight
  // The grid was at its very end before the five trips went and came back, and it must still be
  // there, with nothing left to scroll.
  expect(await grid.evaluate(hiddenBelow)).toBe(0)
  await shown.click()
  await page.getByRole('checkbox', { name: 'Показывать мои записи' }).click()

  await openMeeting(page, app, call)
  await page.locator('.event-chip').press('Enter')
  await page.getByRole('menuitem', { name: 'Открыть в календаре' }).press('Enter')
  // Coming from the meeting, the grid leaves one hour free above it: the noon call stands at 1, so
  // 11:00 is at the top.
  await hoursBelowHead('Звонок').toBe(1)

  const previous = button('Предыдущая неделя')
  // At the latest the sixth press reaches the earliest week. The button is then disabled but keeps
  // the focus, so that a keyboard user doesn't lose their place.
  for (let week = 0; week < 6; week += 1) await previous.press('Enter')
  await expect(previous).toBeDisabled()
  await expect(previous).toBeFocused()
})

test('in the smallest window each of nine simultaneous events has a place to be clicked', async ({
  kelo,
  page,
  calendars,
}) => {
  await page.setViewportSize({ width: 620, height: 560 })
  const { bridge } = await kelo.launch()
  const description = 'Пункт повестки\n'.repeat(30)
  const crowd = Array.from({ length: 9 }, () => anEvent({ start: lastWeek(0, 10), description }))
  await calendars.connectFeed(bridge.keloCalendar, crowd)
  const { openLastWeek, button, blocks, focus } = calendarScreen(page)
  await openLastWeek()

  // Blocks at the same hour may overlap, so each needs a strip of its own. 20 pixels below its
  // top, a point half a pixel or one pixel in from its left edge must hit the block and not a
  // neighbour.
  const places = await blocks.evaluateAll((all) =>
    all.map((block) => {
      const { left, right, top, width } = block.getBoundingClientRect()
      return {
        isInColumn: right <= (block.parentElement?.getBoundingClientRect().right ?? 0),
        isWide: width >= 9,
        isOnTop: [0.5, 1].some((x) =>
          block.contains(document.elementFromPoint(left + x, top + 20)),
        ),
      }
    }),
  )
  // Comparing with a list of nine also fails when a block is missing or there is one too many.
  expect(places).toEqual(Array(9).fill({ isInColumn: true, isWide: true, isOnTop: true }))
  await expect(button('Календари')).toBeInViewport({ ratio: 1 })
  await expectAccessible(blocks.last())

  // A tall popover reaches the corner where the agent's opener floats.
  await focus(blocks.last())
  await page.keyboard.press('Enter')
  const isUncovered = await button('Закрыть').evaluate((close) => {
    const { right, bottom } = close.getBoundingClientRect()
    return close.contains(document.elementFromPoint(right - 5, bottom - 5))
  })
  expect(isUncovered).toBe(true)
})

// The two zones lie on either side of UTC. A date that is read as midnight UTC falls on the day
// before in Los Angeles, and local midnight in Kiritimati is still the day before in UTC.
for (const zone of ['America/Los_Angeles', 'Pacific/Kiritimati']) {
  test.describe(() => {
    test.use({ timezoneId: zone })

    test(`in ${zone} all-day events stand on their own dates`, async ({
      kelo,
      page,
      calendars,
    }) => {
      // The browser gets its zone from timezoneId above, the app's own process from TZ, and both
      // must agree.
      const { bridge } = await kelo.launch({ env: { TZ: zone } })
      const { open, grid, block, popover, select } = calendarScreen(page)
      await open()

      // The dates are read from the first and last column, as lastWeek counts in the zone of the
      // test process, which may be in another day.
      for (const head of [grid.locator('time').first(), grid.locator('time').last()]) {
        const date = (await head.getAttribute('datetime')) ?? ''
        await calendars.connectFeed(bridge.keloCalendar, [anEvent({ title: date, start: date })])
        await select(date)
        await expect(popover).toContainText(
          `${await head.locator('.sr-only').innerText()} · Весь день`,
        )
        const [bar, column] = await Promise.all([block(date).boundingBox(), head.boundingBox()])
        // The bar starts 2 pixels inside its column. With 0 digits, toBeCloseTo accepts a
        // difference below half a pixel.
        expect(bar?.x).toBeCloseTo((column?.x ?? 0) + 2, 0)
        await page.keyboard.press('Escape')
      }
    })
  })
}

test('a week that is open during a journey west keeps its days and its events', async ({
  kelo,
  page,
  calendars,
}) => {
  // The timezoneId option is fixed when the context is made, so a change under an open page needs
  // the devtools protocol.
  const browser = await page.context().newCDPSession(page)
  const travelTo = (timezoneId: string) =>
    browser.send('Emulation.setTimezoneOverride', { timezoneId })
  await travelTo('Europe/Moscow')
  const { bridge } = await kelo.launch()
  const { openLastWeek, grid, block } = calendarScreen(page)
  await calendars.connectFeed(bridge.keloCalendar, [anEvent({ start: lastWeek(2, 12) })])
  await openLastWeek()
  const firstDay = grid.locator('time').first()
  const monday = (await firstDay.getAttribute('datetime')) ?? ''

  await travelTo('')
  await travelTo('America/Los_Angeles')
  // Stands for the user's return to the window, after which the grid shows the new offset.
  await page.evaluate(() => window.dispatchEvent(new Event('focus')))
  await expect(grid).toContainText('GMT-')
  // Monday's midnight in Moscow is still Sunday afternoon in Los Angeles. A week kept as a moment
  // instead of a date would slip back by a day here.
  await expect(firstDay).toHaveAttribute('datetime', monday)
  await expect(block(/Планёрка/)).toBeVisible()
})
