/*
 * Runs the browser version of the shell with real HTTP requests, WebSockets and lock files, and
 * replaces only the desktop, the opening of a page and the exit of the process. newHost makes one
 * launch on a profile folder, and several on the same folder compete for its lock. runningHost
 * goes further: it loads a window, takes the entry address that would open in the browser and
 * trades its token for a cookie. The tests then act as that browser, as strangers, or as further
 * launches.
 */
import { spawnSync } from 'node:child_process'
import { once } from 'node:events'
import fs from 'node:fs'
import http from 'node:http'
import path from 'node:path'
import { text } from 'node:stream/consumers'
import { expect, onTestFinished, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import { createScriptedDesktop } from '../../../../test/support/shell/scriptedDesktop.ts'
import { tempDir } from '../../../../test/support/tempDir.ts'
import { HOST_PATHS, type PageMessage } from '../../../shared/browserHost/protocol.ts'
import { decodeFrame, encodeFrame } from '../../../shared/browserHost/wire.ts'
import type { WindowOptions } from '../shell.ts'
import { createBrowserShell } from './browserShell.ts'

const WINDOW: WindowOptions = {
  title: 'Kelo',
  size: { width: 1, height: 1 },
  minSize: { width: 1, height: 1 },
  backgroundColor: '',
  macButtonPosition: { x: 0, y: 0 },
  pageArguments: [],
  allowNavigation: () => true,
}

function newHost(userData: string, argv = ['kelo']) {
  // Settles with the first address that the shell wants opened, while the spy goes on counting the
  // later ones.
  const opened = Promise.withResolvers<string>()
  const openPage = vi.fn(opened.resolve)
  const exited = Promise.withResolvers<number>()
  const { shell, quit } = createBrowserShell({
    outDir: userData,
    launch: { argv, workingDirectory: '/home/user' },
    desktop: () => createScriptedDesktop().desktop,
    openPage,
    exit: exited.resolve,
  })
  shell.paths.setUserData(userData)
  return { shell, quit, openPage, opened: opened.promise, exited: exited.promise }
}

/**
 * Each request gets a connection of its own, so none depends on the state of an earlier one. If
 * the server drops the connection, once rejects on the error event, which the upload test relies
 * on.
 */
async function request(url: string, options: http.RequestOptions = {}, body?: string) {
  const [response] = await once(
    http.request(url, { agent: false, ...options }).end(body),
    'response',
  )
  return { status: response.statusCode, headers: response.headers, body: await text(response) }
}

async function runningHost() {
  const userData = tempDir()
  const { shell, openPage, opened } = newHost(userData)
  await shell.lifecycle.whenReady()
  // Echoes the address it was asked for, so a test can see how the browser's path was mapped to
  // the app scheme.
  shell.schemes.serve('app', async ({ url }) => new Response(`private ${url}`))
  const window = shell.windows.create(WINDOW)
  await window.load('app://kelo/index.html')

  const entryUrl = await opened
  const { origin, port } = new URL(entryUrl)
  const setCookie: string = (await request(entryUrl)).headers['set-cookie'][0]
  // Only the name and the value go back to the server; the attributes after the semicolon are for
  // the browser.
  const cookie = setCookie.split(';')[0] ?? ''

  async function connect(headers: Record<string, string>) {
    // By default a ws client refuses messages above 100 MiB, and the echoed track reaches that
    // size before its frame is added. Zero lifts the limit.
    const socket = new WebSocket(origin + HOST_PATHS.socket, { headers, maxPayload: 0 })
    await once(socket, 'open')
    onTestFinished(() => socket.terminate())
    // Every request has the id 1 and takes the next message as its answer, so calls must be
    // awaited one after another.
    return async (channel: string, payload: unknown) => {
      socket.send(encodeFrame({ kind: 'request', id: 1, channel, payload } satisfies PageMessage))
      const [frame] = await once(socket, 'message')
      return decodeFrame(frame)
    }
  }

  return { shell, window, openPage, userData, entryUrl, origin, port, setCookie, cookie, connect }
}

test('only the browser that brought the token gets anything', async () => {
  const { entryUrl, origin, port, setCookie, cookie, connect } = await runningHost()
  const foreignHost = `evil.example.com:${port}`
  // Each stranger fails in one point: no cookie, a cookie with its last character changed, a
  // foreign host, another origin, or a request that the browser itself marks as coming from
  // another site.
  const strangers: Record<string, string>[] = [
    { origin },
    { origin, cookie: `${cookie.slice(0, -1)}!` },
    { origin, cookie, host: foreignHost },
    { origin: 'http://127.0.0.1:1', cookie },
    { cookie, 'sec-fetch-site': 'same-site' },
  ]

  expect(setCookie).toContain('HttpOnly; SameSite=Strict')
  expect((await request(`${origin}/a.js`, { headers: { cookie } })).body).toBe(
    'private app://kelo/a.js',
  )
  for (const headers of strangers) {
    expect(await request(`${origin}/a.js`, { headers })).toMatchObject({ status: 403, body: '' })
    await expect(connect(headers)).rejects.toThrow()
  }
  // The cookie alone was enough for a file above, but a socket must also name its origin.
  await expect(connect({ cookie })).rejects.toThrow()
  expect((await request(`${origin}/?token=guess`)).status).toBe(403)
  // Even the right token is refused when it arrives under a foreign host name.
  expect((await request(entryUrl, { headers: { host: foreignHost } })).status).toBe(403)
})

test('a request crosses as it does in Electron', async () => {
  const { shell, origin, cookie, connect } = await runningHost()
  const track = Buffer.alloc(100 * 1024 * 1024, 'recorded audio')
  shell.requests.handle('kelo:echo', (sender, payload) => ({ sender, payload }))
  shell.requests.handle('kelo:fail', () => {
    // The extra path must not reach the page; the answer below holds nothing but the message.
    throw Object.assign(new Error('disk full'), { path: '/secret' })
  })
  const ask = await connect({ origin, cookie })

  const answer = await ask('kelo:echo', { track, absent: undefined })
  const { value } = (answer as { outcome: { value: { payload: { track: Uint8Array } } } }).outcome
  expect(track.equals(value.payload.track)).toBe(true)
  // The track was compared as bytes above and is taken out here, so that the strict comparison
  // need not walk through 100 MiB. Being strict, it also shows that the undefined key survived the
  // crossing.
  expect({ ...value, payload: { ...value.payload, track: null } }).toStrictEqual({
    sender: { origin: 'app://kelo' },
    payload: { track: null, absent: undefined },
  })

  expect(await ask('kelo:fail', undefined)).toStrictEqual({
    kind: 'answer',
    id: 1,
    outcome: { error: "Error invoking remote method 'kelo:fail': Error: disk full" },
  })
})

test('an upload lands in the temporary folder of the profile, and nowhere else', async () => {
  const { shell, userData, origin, cookie } = await runningHost()
  const upload = (address: string) =>
    request(origin + HOST_PATHS.upload + address, { method: 'PUT', headers: { cookie } }, 'sound')

  // The name holds a space, a # and Cyrillic letters, so it arrives intact only if the path is
  // decoded.
  await upload(`1/${encodeURIComponent('Звонок #1.mp3')}`)
  // The encoded slashes turn into steps upwards once decoded. The server cuts the connection
  // instead of answering, so the request itself rejects.
  await expect(upload('..%2F..%2F..%2Fsettings.json')).rejects.toThrow()

  expect(fs.readFileSync(path.join(shell.paths.temp(), 'transfers/1/Звонок #1.mp3'), 'utf8')).toBe(
    'sound',
  )
  expect(fs.existsSync(path.join(userData, 'settings.json'))).toBe(false)
})

test('bringing the window forward opens a tab only when there is none', async () => {
  const { window, openPage, entryUrl, origin, cookie, connect } = await runningHost()

  // No page has connected yet, so this opens a tab. The next call finds the socket and opens none,
  // which makes two openings together with the one by load.
  window.bringForward()
  await connect({ origin, cookie })
  window.bringForward()

  expect(openPage.mock.calls).toEqual([[entryUrl], [entryUrl]])
})

test('a second launch hands over its arguments, and the lock is free after a quit', async () => {
  const userData = tempDir()
  const first = newHost(userData)
  const onSecondLaunch = vi.fn()
  first.shell.lifecycle.onSecondLaunch(onSecondLaunch)

  expect(await first.shell.lifecycle.claimSingleInstance()).toBe(true)
  expect(await newHost(userData, ['kelo', 'a.mp3']).shell.lifecycle.claimSingleInstance()).toBe(
    false,
  )
  // The arguments travel from one host to the other, so they may arrive after the claim has been
  // answered.
  await expect
    .poll(() => onSecondLaunch)
    .toHaveBeenCalledWith({ argv: ['kelo', 'a.mp3'], workingDirectory: '/home/user' })

  first.quit()
  // The lock can be claimed anew only after the first host has finished its exit.
  await first.exited
  expect(await newHost(userData).shell.lifecycle.claimSingleInstance()).toBe(true)
})

test('of several launches at once after a crash, one runs and hears of the others', async () => {
  const userData = tempDir()
  const socket = path.join(userData, 'browser-host/lock')
  fs.mkdirSync(path.dirname(socket))
  // Signal 9 leaves the process no time to clean up, so its socket file stays behind with nobody
  // listening, as after a real crash.
  const crash = 'net.createServer().listen(process.argv[1], () => process.kill(process.pid, 9))'
  spawnSync(process.execPath, ['-e', crash, socket])
  expect(fs.existsSync(socket)).toBe(true)

  const hosts = Array.from({ length: 4 }, () => newHost(userData))
  const onSecondLaunch = vi.fn()
  // Which host will win is not known beforehand, so all of them listen with the same spy.
  for (const { shell } of hosts) shell.lifecycle.onSecondLaunch(onSecondLaunch)
  const claims = await Promise.all(hosts.map(({ shell }) => shell.lifecycle.claimSingleInstance()))

  expect(claims.filter(Boolean)).toEqual([true])
  // Four launches with one winner leave three to report, and none may get lost in the race for the
  // stale lock.
  await expect.poll(() => onSecondLaunch).toHaveBeenCalledTimes(3)
})
