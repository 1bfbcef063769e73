/*
 * Feeds response bodies to HttpError and checks which parts of them its message carries.
 */
import { expect, test } from 'vitest'
import { HttpError } from './errors.ts'

// Figures follow the order of the closed list, not of the body. A string or 1e999, which parses to
// Infinity, is dropped, and without a code no figure is shown.
test.each([
  ['{"code":"too_long","message":"Bad Request"}', 'too_long', ' [too_long]'],
  ['{"code":400,"message":"email_taken"}', 'email_taken', ' [email_taken]'],
  [
    '{"availableSeconds":12.5,"neededSeconds":2700,"code":"quota","title":"Plan","userId":7}',
    'quota',
    ' [quota][neededSeconds=2700,availableSeconds=12.5]',
  ],
  ['{"code":"quota","neededSeconds":"2700","availableSeconds":1e999}', 'quota', ' [quota]'],
  ['{"neededSeconds":2700}', undefined, ''],
  ['{"code":"","message":"ignored","neededSeconds":2700}', '', ''],
  ['<html>Bad Gateway</html>', undefined, ''],
  ['null', undefined, ''],
])('carries only the code and the figures of %s', (body, code, details) => {
  expect(new HttpError(402, body)).toMatchObject({
    code,
    message: `Kelo backend: HTTP 402${details}`,
  })
})
