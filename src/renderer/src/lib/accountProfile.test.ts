/*
 * Checks the shown name and initials of an account, with the mailbox part of the email standing in
 * for a null or blank name.
 */
import { expect, test } from 'vitest'
import { profileFromAccount } from './accountProfile.ts'

test.each([
  [' анна  петровна иванова ', 'a@example.com', 'анна  петровна иванова', 'АП'],
  ['Анна', 'a@example.com', 'Анна', 'АН'],
  ['  ', 'anna..ivanova@example.com', 'anna..ivanova', 'AI'],
  [null, '_anna@example.com', '_anna', '_A'],
  [null, '@example.com', '', '?'],
])('the name %j with %s shows as %j, %s', (name, email, shown, initials) => {
  expect(profileFromAccount({ name, email })).toMatchObject({ name: shown, initials })
})
