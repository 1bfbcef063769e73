/*
 * Starts the sandbox through npm as a developer would, reads the address and the test account from
 * its output, and uses the page it serves. It then ends npm alone and checks that its whole
 * process group goes with it.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { createInterface } from 'node:readline'
import { ROOT } from '../../../scripts/lib/project.ts'
import { expect, test } from '../support/test.ts'

test('the sandbox runs the built application, and SIGTERM leaves no process behind', async ({
  page,
}) => {
  // Detached makes npm the leader of a new process group, which a negative pid then addresses as a
  // whole.
  const sandbox = spawn('npm', ['run', 'sandbox', '--', '--no-window'], {
    cwd: ROOT,
    detached: true,
    stdio: ['ignore', 'pipe', 'ignore'],
  })
  const groupIsAlive = () => {
    try {
      // Signal 0 is not delivered; it only asks whether the group exists, and throws once nobody
      // is left.
      return process.kill(-Number(sandbox.pid), 0)
    } catch {
      return false
    }
  }

  try {
    let printed = ''
    createInterface(sandbox.stdout).on('line', (line) => {
      printed += `${line}\n`
    })
    // A timeout of 0 lifts the poll's own limit and leaves only the test's.
    await expect.poll(() => printed, { timeout: 0 }).toContain('Kelo: open ')
    const [, email = '', password = ''] = /test account (\S+), password (\S+)/.exec(printed) ?? []
    await page.goto(/Kelo: open (\S+)/.exec(printed)?.[1] ?? '')

    expect(printed).toMatch(/sample recording \S+\.wav/)
    expect(await page.evaluate(() => window.kelo?.getModelStatus())).toMatchObject({
      state: 'ready',
    })
    await page.evaluate((account) => window.kelo?.login(account), { email, password })
    const newcomer = { email: 'new@example.com', password, tosConsent: true } as const
    await page.evaluate((account) => window.kelo?.register(account), newcomer)
    await expect.poll(() => printed).toMatch(/code for new@example\.com is \d{6}/)

    sandbox.kill('SIGTERM')
    await once(sandbox, 'exit')
    await expect.poll(groupIsAlive).toBe(false)
  } finally {
    // A detached group would outlive a failed test, so it is killed here.
    if (groupIsAlive()) process.kill(-Number(sandbox.pid), 'SIGKILL')
  }
})
