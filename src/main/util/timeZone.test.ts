/*
 * Starts a child Node process in UTC, lets a worker thread change the TZ variable they share, and
 * reads the hour of the epoch before, after, and once followTimeZone has run.
 */
import { execFileSync } from 'node:child_process'
import { expect, test } from 'vitest'

// Another thread's change of the shared variable reaches this one no more than the system's does.
const PROGRAM = `
  const { followTimeZone } = await import(process.argv[1])
  const { Worker, SHARE_ENV } = await import('node:worker_threads')
  const hours = [new Date(0).getHours()]
  const other = new Worker("process.env.TZ = 'Asia/Omsk'", { eval: true, env: SHARE_ENV })
  await new Promise((resolve) => other.once('exit', resolve))
  hours.push(new Date(0).getHours())
  followTimeZone()
  hours.push(new Date(0).getHours())
  console.log(hours.join())`

test('a running process takes over a new time zone', () => {
  const module = new URL('timeZone.ts', import.meta.url).href
  // With --eval, the first argument after the program is process.argv[1], the URL it imports.
  const args = ['--input-type=module', '--eval', PROGRAM, module]
  const env = { ...process.env, TZ: 'UTC' }
  // Omsk is six hours ahead of UTC at the epoch; the second 0 is the change going unnoticed.
  expect(execFileSync(process.execPath, args, { env, encoding: 'utf8' }).trim()).toBe('0,0,6')
})
