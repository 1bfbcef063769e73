// Kelo works with any calendar or mail service, and its code and texts favour none by name.

import fs from 'node:fs'

const PROVIDER_WORDS = /google|yandex|outlook|microsoft|oauth/i
const NEUTRAL_FOLDERS = [
  'src/renderer',
  'src/locales',
  'src/main/calendar',
  'src/services',
  'bridge',
  'packages/shared-types/src',
  'packages/validation/src',
]
const EXEMPT = ['src/main/calendar/ical/videoCallHosts.ts', 'src/locales/en/share.json']

const files = fs.globSync(
  NEUTRAL_FOLDERS.map((folder) => `${folder}/**/*.{ts,tsx,js,json,css,html,svg}`),
  { exclude: EXEMPT },
)

for (const file of files) {
  for (const [index, line] of fs.readFileSync(file, 'utf8').split('\n').entries()) {
    const word = PROVIDER_WORDS.exec(line)?.[0]
    if (word === undefined) continue
    console.error(`${file}:${index + 1}: "${word}" names a provider`)
    process.exitCode = 1
  }
}
