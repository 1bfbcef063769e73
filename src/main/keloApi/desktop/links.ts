import { PROD_WEB_BASE_URL } from '@kelo/shared-types'
import { CONTACT_TARGETS, LICENSES_TARGET } from '../../../shared/externalTargets.ts'
import type { ModelSettings } from '../../models/settings.ts'
import type { Opener } from '../../shell/desktop.ts'
import type { Members } from '../members.ts'

export interface SiteLinks {
  supportEmail: string
  partnershipUrl: string
  /** Points the site's links at a developer's own copy of it. */
  webBaseUrl?: string
}

interface LinkDeps {
  opener: Pick<Opener, 'openUrl'>
  config: SiteLinks & { models: Pick<ModelSettings, 'modelsBase'> }
}

function licensesUrl(modelsBase: string): string {
  if (!modelsBase) throw new Error('Kelo: model download source is not configured')
  return `${modelsBase}/LICENSES`
}

/** Anything but a path, such as ".evil.example" or "@evil.example", would change the host. */
function siteUrl(sitePath: string, base: string): string {
  const isAllowed =
    base === PROD_WEB_BASE_URL ? /^(\/|$)/.test(sitePath) : /^https?:\/\//.test(base)
  if (!isAllowed) throw new Error('Kelo: blocked openExternal target')
  return base + sitePath
}

export function linkMembers({ opener, config }: LinkDeps) {
  function addressOf(target: string): string {
    if (target === CONTACT_TARGETS.support) return `mailto:${config.supportEmail}`
    if (target === CONTACT_TARGETS.partnership) return config.partnershipUrl
    if (target === LICENSES_TARGET) return licensesUrl(config.models.modelsBase)
    return siteUrl(target, config.webBaseUrl || PROD_WEB_BASE_URL)
  }

  return {
    openExternal: async (target) => opener.openUrl(addressOf(target)),

    async openThirdPartyUrl(url) {
      // These come out of other people's calendar events, and another scheme could start a program.
      if (!/^https?:\/\//i.test(url)) throw new Error('Kelo: blocked openThirdPartyUrl target')
      await opener.openUrl(url)
    },
  } satisfies Members
}
