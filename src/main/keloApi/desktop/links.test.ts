import { PROD_WEB_BASE_URL } from '@kelo/shared-types'
import { expect, test } from 'vitest'
import { createScriptedDesktop } from '../../../../test/support/shell/scriptedDesktop.ts'
import { linkMembers } from './links.ts'

function links({ modelsBase = 'https://models.example.com', webBaseUrl = '' } = {}) {
  const { desktop, user } = createScriptedDesktop()
  const contacts = {
    supportEmail: 'help@example.com',
    partnershipUrl: 'https://chat.example.com/k',
  }
  const config = { ...contacts, webBaseUrl, models: { modelsBase } }
  return { ...linkMembers({ ...desktop, config }), opened: () => user.seen().openedUrls }
}

test.each([
  ['contact:support', {}, 'mailto:help@example.com'],
  ['contact:partnership', {}, 'https://chat.example.com/k'],
  ['licenses:models', {}, 'https://models.example.com/LICENSES'],
  ['', {}, PROD_WEB_BASE_URL],
  ['/help', {}, `${PROD_WEB_BASE_URL}/help`],
  ['/help', { webBaseUrl: 'http://localhost:3000' }, 'http://localhost:3000/help'],
])('"%s" with %j opens %s', async (target, setup, url) => {
  const { openExternal, opened } = links(setup)
  await openExternal(target)
  expect(opened()).toEqual([url])
})

test('the page can open no other host, and a calendar no other scheme', async () => {
  const { openExternal, openThirdPartyUrl, opened } = links({ modelsBase: '' })

  for (const target of ['contact:bogus', '.evil.example', '@evil.example', 'file:///etc/passwd']) {
    await expect(openExternal(target)).rejects.toThrow('Kelo: blocked openExternal target')
  }
  await expect(links({ webBaseUrl: 'file://' }).openExternal('/etc')).rejects.toThrow('blocked')
  await expect(openExternal('licenses:models')).rejects.toThrow('not configured')
  await expect(openThirdPartyUrl('file:///?https://')).rejects.toThrow('blocked openThirdPartyUrl')
  await openThirdPartyUrl('HTTPS://call.example.com')

  expect(opened()).toEqual(['HTTPS://call.example.com'])
})
