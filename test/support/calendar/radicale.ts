/*
 * Runs a `radicale` process on a temporary folder and hands out accounts whose calendars a test
 * can fill over HTTPS. The start waits until the process has logged its port, since every address
 * contains it. Accounts are made by writing the users file, and the map of passwords behind it
 * keeps the earlier accounts in each new version. `close` ends the process and removes the folder.
 */
import { spawn } from 'node:child_process'
import { randomBytes } from 'node:crypto'
import fs from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import { createSafeHttp } from '../../../src/main/calendar/net/safeHttp.ts'
import { testTls } from '../tls.ts'
import { icsText } from './events.ts'
import { testNetwork } from './network.ts'

const HOST = 'dav.example.com'
const FIRST_CALENDAR = 'work'

export type Radicale = Awaited<ReturnType<typeof startRadicale>>

function launch(folder: string, usersFile: string) {
  const { certFile, keyFile } = testTls()
  // Port 0 lets the system pick a free port, so several servers can run side by side. `plain` has
  // to match the users file, where `changePassword` writes passwords as they are.
  const options = {
    config: '',
    'server-hosts': '127.0.0.1:0',
    'server-certificate': certFile,
    'server-key': keyFile,
    'storage-filesystem-folder': path.join(folder, 'storage'),
    'auth-type': 'htpasswd',
    'auth-htpasswd-filename': usersFile,
    'auth-htpasswd-encryption': 'plain',
    'auth-delay': '0',
    'logging-level': 'info',
  }
  const args = Object.entries(options).flatMap(([name, value]) => [`--${name}`, value])
  const child = spawn('radicale', [...args, '--server-ssl'], {
    stdio: ['ignore', 'ignore', 'pipe'],
  })
  // Unlike `exit`, `close` waits for stderr to end, so the error about a failed start can quote
  // the whole log.
  const exited = new Promise((resolve) => child.once('close', resolve))

  let log = ''
  const port = new Promise<number>((resolve, reject) => {
    child.stderr.setEncoding('utf8').on('data', (text: string) => {
      log += text
      const listening = /Listening on '.*:(\d+)'/.exec(log)
      if (listening) resolve(Number(listening[1]))
    })
    child.once('error', () => reject(new Error('The calendar tests need `radicale` on the PATH')))
    void exited.then(() => reject(new Error(`Radicale did not start:\n${log}`)))
  })
  return { child, exited, port, log: () => log }
}

/** A real CalDAV server with TLS and passwords, reached through `testNetwork`. */
export async function startRadicale() {
  const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'kelo-radicale-'))
  const usersFile = path.join(folder, 'users')
  const passwords = new Map<string, string>()
  const http = createSafeHttp(testNetwork)
  fs.writeFileSync(usersFile, '')
  const { child, exited, port, log } = launch(folder, usersFile)
  const serverUrl = `https://${HOST}:${await port}/`

  /** An account with one calendar. */
  async function addAccount(events: string[] = [], username = `me${passwords.size}@example.com`) {
    const request = { transport: 'caldav' as const, serverUrl, username, password: '' }
    const calendarUrl = (name = FIRST_CALENDAR) => `${serverUrl}${username}/${name}/`

    /** Gives the account a new password, in `request` too, and returns it. */
    function changePassword(): string {
      // `request` is changed in place, so whoever holds it signs in with the new password from
      // then on, while a copy keeps the old one.
      request.password = randomBytes(12).toString('hex')
      passwords.set(username, request.password)
      fs.writeFileSync(usersFile, [...passwords].map((user) => `${user.join(':')}\n`).join(''))
      return request.password
    }

    /** Replaces everything in one of the account's calendars, which need not exist yet. */
    async function setEvents(next: string[], calendar?: string): Promise<void> {
      const { status, body } = await http.request(calendarUrl(calendar), {
        method: 'PUT',
        headers: { 'Content-Type': 'text/calendar; charset=utf-8' },
        body: icsText(next),
        redirect: { mode: 'same-origin', credentials: request },
      })
      if (status !== 201) throw new Error(`Radicale refused the events: ${status} ${body}`)
    }

    // This runs before the first await, so accounts added at the same time already find a larger
    // map and get the names `me0` and `me1`. The upload after it signs in with this password.
    changePassword()
    await setEvents(events)
    return { host: HOST, request, calendarUrl, setEvents, changePassword }
  }

  return {
    addAccount,
    /** Names each request's method and address. */
    log,
    async close(): Promise<void> {
      // The folder is removed only after the process has ended, so nothing is written into it
      // during the removal.
      child.kill('SIGKILL')
      await exited
      fs.rmSync(folder, { recursive: true, force: true, maxRetries: 3 })
    },
  }
}
