/*
 * Loads the built page through a HiddenPage, looks at what it has mounted, and decides whether the
 * main process would accept its request. The handler and the console listener are registered
 * before loading, so that nothing early is missed. The handler leaves the sender in a variable
 * that is read once the inspection has ended. The inspection races against a time limit, and a
 * failed load or a timeout gives a negative verdict instead of an exception.
 */
import { type Environment, rendererEntry } from '../../../src/main/app/environment.ts'
import { originOf } from '../../../src/main/app/mainWindow.ts'
import { isTrustedSender } from '../../../src/main/ipc/trustedSender.ts'
import type { Sender } from '../../../src/main/shell/shell.ts'
import { CHANNEL_TABLE } from '../../../src/shared/channels/index.ts'
import { errorMessage } from '../../../src/shared/errors.ts'

/**
 * Counted from the end of loading. A page that mounts or sends its request later than this fails.
 */
const MOUNT_WAIT_MS = 1500
const TIME_LIMIT_MS = 30_000

export interface HiddenPage {
  load(url: string): Promise<unknown>
  evaluate(expression: string): Promise<unknown>
  onConsole(listener: (entry: { level: string; message: string }) => void): void
  handle(channel: string, handler: (sender: Sender) => unknown): void
}

const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

async function loadAndInspect(page: HiddenPage) {
  await page.load(rendererEntry({}, true))
  await wait(MOUNT_WAIT_MS)
  // Gives -1 when there is no #root and 0 when it is empty; both fail the check.
  const children = await page.evaluate(`document.getElementById('root')?.childElementCount ?? -1`)
  return { children: Number(children), bridge: await page.evaluate('typeof window.kelo') }
}

/**
 * Its timer goes on after a won race. The late rejection does no harm, since Promise.race has
 * already subscribed to it.
 */
async function giveUp(): Promise<never> {
  await wait(TIME_LIMIT_MS)
  throw new Error(`no answer within ${TIME_LIMIT_MS / 1000} s`)
}

/** Passes when the page has mounted, and the main process would have trusted its first request. */
export async function checkRenderer(
  page: HiddenPage,
  env: Environment,
  print: (line: string) => void,
): Promise<boolean> {
  const trustedOrigin = originOf(rendererEntry(env, false))
  // Stays null if the page sends no request, and a null origin is not trusted.
  let sender: Sender = { origin: null }
  page.handle(CHANNEL_TABLE.kelo.getAuth.request, (from) => {
    sender = from
    if (!isTrustedSender(from, trustedOrigin)) throw new Error('untrusted sender')
    return null
  })
  const complaints: string[] = []
  page.onConsole(({ level, message }) => {
    if (level === 'warning' || level === 'error') complaints.push(message)
  })

  let passed = false
  try {
    const { children, bridge } = await Promise.race([loadAndInspect(page), giveUp()])
    const trusted = isTrustedSender(sender, trustedOrigin)
    print(`[verify] #root child count: ${children}`)
    print(`[verify] window.kelo present: ${bridge}`)
    print(`[verify] IPC sender origin: ${sender.origin} → trusted: ${trusted}`)
    passed = children > 0 && trusted
  } catch (error) {
    print(`[verify] the page did not load: ${errorMessage(error)}`)
  }

  if (complaints.length > 0) print('[verify] console warnings/errors:')
  for (const message of complaints) print(`  ${message}`)
  print(passed ? '[verify] PASS — renderer mounted + IPC trusted' : '[verify] FAIL')
  return passed
}
