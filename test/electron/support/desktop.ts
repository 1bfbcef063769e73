import { type ChildProcess, type SpawnOptions, spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import fs from 'node:fs'
import path from 'node:path'
import { createInterface } from 'node:readline/promises'
import { expect } from '@playwright/test'

/** What plays into "meeting" is the computer's own sound; what plays into "room", the microphone hears. */
const SOUND_DEVICES = [
  // With rewinds, a null sink works in blocks of up to two seconds. A recording then starts late, and
  // can lose or double a word.
  'load-module module-null-sink sink_name=meeting norewinds=1',
  'load-module module-null-sink sink_name=room norewinds=1',
  'load-module module-remap-source master=room.monitor source_name=microphone',
  'set-default-sink meeting',
  'set-default-source microphone',
]

/** A Linux desktop of the test's own, kept in `home`: a screen, sound devices and a keyring. */
export async function startDesktop(home: string) {
  const processes: ChildProcess[] = []
  const env: NodeJS.ProcessEnv = { ...process.env, HOME: home, XDG_RUNTIME_DIR: home, TMPDIR: home }
  for (const name of Object.keys(env)) if (/^(KELO|PULSE|XDG_.*_HOME$)/.test(name)) delete env[name]

  function start(program: string, args: string[], options: SpawnOptions = {}): ChildProcess {
    const child = spawn(program, args, { env, stdio: ['ignore', 'pipe', 'ignore'], ...options })
    processes.push(child)
    return child
  }

  /** Starts a server, and gives the address that it prints. */
  async function startServer(program: string, ...args: string[]): Promise<string> {
    const { stdout } = start(program, args)
    if (!stdout) throw new Error(`${program} has no output`)
    for await (const line of createInterface({ input: stdout })) return line
    throw new Error(`${program} did not start`)
  }

  async function startSound(): Promise<void> {
    const socket = path.join(home, 'sound')
    const script = path.join(home, 'sound.pa')
    const server = `load-module module-native-protocol-unix socket=${socket} auth-anonymous=1`
    fs.writeFileSync(script, [...SOUND_DEVICES, server].join('\n'))
    start('pulseaudio', ['-n', '--exit-idle-time=-1', '-F', script])
    await expect.poll(() => fs.existsSync(socket)).toBe(true)
    env.PULSE_SERVER = `unix:${socket}`
  }

  env.DISPLAY = `:${await startServer('Xvfb', '-displayfd', '1', '-screen', '0', '1400x900x24')}`
  env.DBUS_SESSION_BUS_ADDRESS = await startServer(
    'dbus-daemon',
    '--session',
    '--print-address=1',
    '--nofork',
  )
  // It goes into the background once it is ready, and ends with the bus.
  spawnSync('gnome-keyring-daemon', ['--unlock', '--components=secrets'], {
    env,
    input: 'password',
    stdio: ['pipe', 'ignore', 'ignore'],
  })
  await startSound()

  return {
    env,
    /** Plays a sound file to its end. */
    async play(file: string, where: 'meeting' | 'room'): Promise<void> {
      await once(start('paplay', [`--device=${where}`, file]), 'exit')
    },
    async stop(): Promise<void> {
      const running = processes.filter((child) => child.exitCode === null)
      for (const child of running) child.kill()
      await Promise.all(running.map((child) => once(child, 'exit')))
    },
  }
}

export type Desktop = Awaited<ReturnType<typeof startDesktop>>
