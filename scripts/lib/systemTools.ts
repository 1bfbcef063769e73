import { spawnSync } from 'node:child_process'
import fs from 'node:fs'
import path from 'node:path'

/** The full path of a program on the PATH. */
function findProgram(name: string): string | undefined {
  const fileName = process.platform === 'win32' ? `${name}.exe` : name
  return (process.env.PATH ?? '')
    .split(path.delimiter)
    .map((folder) => path.join(folder, fileName))
    .find((file) => fs.existsSync(file))
}

/** The headless shell comes first: it opens a page at a third of the whole browser's cost. */
const CHROMIUM_ON_PATH = [
  'chromium-headless-shell',
  'chromium',
  'chromium-browser',
  'google-chrome',
]
const CHROMIUM_OUTSIDE_PATH = [
  '/Applications/Chromium.app/Contents/MacOS/Chromium',
  '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
  'C:\\Program Files\\Google\\Chrome\\Application\\chrome.exe',
]

export function findChromium(): string | undefined {
  return (
    process.env.KELO_CHROMIUM ||
    CHROMIUM_ON_PATH.map(findProgram).find(Boolean) ||
    CHROMIUM_OUTSIDE_PATH.find((file) => fs.existsSync(file))
  )
}

interface ToolSource {
  find(): string | undefined
  /** How to install it elsewhere than on Debian, unless it serves Linux alone. */
  darwin?: string
  win32?: string
}

/** By their Debian package names. */
const TOOLS = {
  ffmpeg: {
    find: () => findProgram('ffmpeg'),
    darwin: 'brew install ffmpeg',
    win32: 'winget install Gyan.FFmpeg',
  },
  'chromium-headless-shell': {
    find: findChromium,
    darwin: 'brew install --cask chromium',
    win32: 'winget install Google.Chrome',
  },
  radicale: {
    find: () => findProgram('radicale'),
    darwin: 'pipx install radicale',
    win32: 'pipx install radicale',
  },
  'espeak-ng': {
    find: () => findProgram('espeak-ng'),
    darwin: 'brew install espeak-ng',
    win32: 'winget install eSpeak-NG.eSpeak-NG',
  },
  procps: { find: () => findProgram('pgrep') },
  xvfb: { find: () => findProgram('Xvfb') },
  pulseaudio: { find: () => findProgram('pulseaudio') },
  'pulseaudio-utils': { find: () => findProgram('paplay') },
  dbus: { find: () => findProgram('dbus-daemon') },
  'gnome-keyring': { find: () => findProgram('gnome-keyring-daemon') },
} satisfies Record<string, ToolSource>

type Tool = keyof typeof TOOLS

/** Only where it takes no question: as root, or with a `sudo` that needs no password. */
function installWithApt(tools: Tool[]): void {
  const asRoot = process.getuid?.() === 0 ? [] : ['sudo', '--non-interactive']
  const apt = (...args: string[]) => {
    const [program, ...rest] = [
      ...asRoot,
      'env',
      'DEBIAN_FRONTEND=noninteractive',
      'apt-get',
      '-qq',
      ...args,
    ]
    return (
      spawnSync(program ?? 'env', rest, { stdio: ['ignore', 'ignore', 'inherit'] }).status === 0
    )
  }
  console.log(`Kelo: installing ${tools.join(', ')}`)
  if (apt('update')) apt('install', '--yes', '--no-install-recommends', ...tools)
}

function installCommand(tool: Tool): string {
  const { darwin, win32 }: ToolSource = TOOLS[tool]
  const elsewhere = { darwin, win32 }[process.platform as string]
  return elsewhere ?? `sudo apt-get install ${tool}`
}

/** Installs what is missing where that is possible, else says how to. True when all are there. */
export function ensureSystemTools(tools: readonly Tool[]): boolean {
  const missing = () => tools.filter((tool) => !TOOLS[tool].find())
  if (missing().length > 0 && findProgram('apt-get')) installWithApt(missing())
  for (const tool of missing())
    console.error(`Kelo: ${tool} is missing. Install it with: ${installCommand(tool)}`)
  return missing().length === 0
}
