import fs from 'node:fs'
import path from 'node:path'
import { expect, test } from 'vitest'
import { tempDir } from '../../../../test/support/tempDir.ts'
import { applyCorrections, loadCorrections } from './corrections.ts'

const LIST = [
  '# Skipped; это',
  'no semicolon, here',
  'Reakt; реакт',
  ' React ; Реакт, ,риэкт\r',
  'React Native;реакт нейтив',
  'API;api',
  'C++;си++',
].join('\n')

test.each([
  ['это РЕАКТ и Api, риэкт', 'это React и API, React'],
  ['пишем на реакт нейтив', 'пишем на React Native'],
  ['реакт нейтивный', 'React нейтивный'],
  ['реактивный ёapi api2 my_api', 'реактивный ёapi api2 my_API'],
  ['си++ и сии', 'C++ и сии'],
])('corrects "%s" to "%s"', (text, corrected) => {
  const file = path.join(tempDir(), 'corrections.csv')
  fs.writeFileSync(file, LIST)
  expect(applyCorrections(text, loadCorrections(file))).toBe(corrected)
})
