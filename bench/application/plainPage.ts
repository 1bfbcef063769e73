// A page in a browser that nobody listens in on. Playwright records all that crosses the socket,
// and a launch, which brings the whole library, would take twice as long as a user sees.

import { spawn } from 'node:child_process'
import { once } from 'node:events'
import fs from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import { createInterface } from 'node:readline'
import { setTimeout as sleep } from 'node:timers/promises'
import { findChromium } from '../../scripts/lib/systemTools.ts'
import { PATIENCE_MS } from './application.ts'

const POLL_MS = 20

function startChromium(profile: string) {
  const asRoot = process.getuid?.() === 0 ? ['--no-sandbox'] : []
  const args = ['--headless', '--disable-gpu', '--remote-debugging-port=0', ...asRoot]
  const child = spawn(
    findChromium() ?? 'chromium',
    [...args, '--window-size=1280,800', `--user-data-dir=${profile}`, 'about:blank'],
    { stdio: ['ignore', 'ignore', 'pipe'], detached: true },
  )
  const port = new Promise<string>((resolve, reject) => {
    createInterface(child.stderr).on('line', (line) => {
      const [, found] = /DevTools listening on ws:\/\/127\.0\.0\.1:(\d+)/.exec(line) ?? []
      if (found) resolve(found)
    })
    child.once('close', () => reject(new Error('Chromium did not start')))
  })
  return { child, port }
}

/** Sends commands to the browser's only page, one at a time. */
async function connect(port: string) {
  const targets = await (await fetch(`http://127.0.0.1:${port}/json/list`)).json()
  const socket = new WebSocket(targets[0].webSocketDebuggerUrl)
  await once(socket, 'open')
  let id = 0
  return async (method: string, params: object) => {
    id += 1
    socket.send(JSON.stringify({ id, method, params }))
    for (;;) {
      const [{ data }] = await once(socket, 'message')
      const answer = JSON.parse(data)
      if (answer.id === id) return answer.result
    }
  }
}

/** Hands `work` the page, which it can send somewhere and ask for a value. */
export async function withPlainPage<T>(
  work: (page: {
    addInitScript(script: () => void): Promise<void>
    goto(url: string): Promise<void>
    /** Waits for an element, and for the picture that shows it. */
    untilDrawn(selector: string): Promise<void>
  }) => Promise<T>,
): Promise<T> {
  const profile = fs.mkdtempSync(path.join(os.tmpdir(), 'kelo-browser-'))
  const { child, port } = startChromium(profile)
  try {
    const send = await connect(await port)
    const evaluate = async (expression: string) => {
      const params = { expression, awaitPromise: true, returnByValue: true }
      return (await send('Runtime.evaluate', params))?.result?.value
    }
    await send('Page.enable', {})
    return await work({
      addInitScript: (script) =>
        send('Page.addScriptToEvaluateOnNewDocument', { source: `(${script})()` }),
      goto: (url) => send('Page.navigate', { url }),
      async untilDrawn(selector) {
        const deadline = Date.now() + PATIENCE_MS
        while (!(await evaluate(`document.querySelector('${selector}') !== null`))) {
          if (Date.now() > deadline) throw new Error(`Waited in vain for ${selector}`)
          await sleep(POLL_MS)
        }
        await evaluate('new Promise((done) => requestAnimationFrame(() => setTimeout(done)))')
      },
    })
  } finally {
    // Debian's program is a shell script, which would leave the browser behind.
    process.kill(-Number(child.pid), 'SIGKILL')
    await once(child, 'close')
    fs.rmSync(profile, { recursive: true, force: true, maxRetries: 5 })
  }
}
