import fs from 'node:fs'
import path from 'node:path'

/** The full path of a program on the PATH. */
export function findProgram(name: string): string | undefined {
  const fileName = process.platform === 'win32' ? `${name}.exe` : name
  return (process.env.PATH ?? '')
    .split(path.delimiter)
    .map((folder) => path.join(folder, fileName))
    .find((file) => fs.existsSync(file))
}

const CHROMIUM_OUTSIDE_PATH = [
  '/Applications/Chromium.app/Contents/MacOS/Chromium',
  '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
  'C:\\Program Files\\Google\\Chrome\\Application\\chrome.exe',
]

export function findChromium(): string | undefined {
  return (
    process.env.KELO_CHROMIUM ||
    ['chromium', 'chromium-browser', 'google-chrome'].map(findProgram).find(Boolean) ||
    CHROMIUM_OUTSIDE_PATH.find((file) => fs.existsSync(file))
  )
}
