/*
 * Runs `traceOf` on errors whose text holds the word "Secret", and checks what is left of each.
 * Plain errors keep their leading plain words, other classes only their name and a code of one
 * word, and thrown non-errors only their type.
 */
import fs from 'node:fs'
import { expect, test } from 'vitest'
import { FfmpegExitError } from '../audio/ffmpeg.ts'
import { HttpError } from '../backend/errors.ts'
import { traceOf } from './errorTrace.ts'

/**
 * Takes an error that is either thrown or returned, so a row can do whichever is shorter.
 */
function thrownBy(act: () => unknown): unknown {
  try {
    return act()
  } catch (error) {
    return error
  }
}

test.each([
  [() => new Error('out of the blue'), /^Error: out of the blue < errorTrace\.test\.ts:\d+:\d+ < /],
  [() => JSON.parse('Secret'), /^SyntaxError < errorTrace/],
  [
    () => fs.readFileSync('/Secret/a b.md'),
    /^Error: ENOENT: no such file or directory, open: ENOENT/,
  ],
  [() => new FfmpegExitError(1, 'Secret.mp3: Invalid data'), /^FfmpegExitError < /],
  [() => new HttpError(500, '{"code":"Secret plan"}'), /^HttpError < /],
  [() => new HttpError(403, '{"code":"consent_required"}'), /^HttpError: consent_required < /],
  [
    () => new Error('Kelo: cannot open «Secret»\n    at Secret:1:2'),
    /^Error: Kelo: cannot open < e/,
  ],
  [() => 'Secret', /^string$/],
])('of %s only what quotes nobody is logged', (act, trace) => {
  expect(traceOf(thrownBy(act))).toMatch(trace)
  // Slashes are barred too, as a sign that a folder's path got through.
  expect(traceOf(thrownBy(act))).not.toMatch(/Secret|[\\/]/)
})
