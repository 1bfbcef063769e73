import type { AnalyticsContextInput } from '@kelo/validation'
import { AnalyticsClient } from '../../analytics/analyticsClient.ts'
import { readAnalyticsContext } from '../../analytics/analyticsContext.ts'
import type { BackendClient } from '../../backend/backendClient.ts'
import type { PersistedSettings, Settings } from '../../settings/settings.ts'
import type { Machine } from '../../shell/desktop.ts'
import type { Members } from '../members.ts'

interface AnalyticsParts {
  backend: Pick<BackendClient, 'sendAnalytics' | 'currentAccessToken'>
  settings: Settings
  machine: Pick<Machine, 'platform' | 'osVersion' | 'arch'>
  config: { appVersion: string }
}

/** On until the user switches it off. */
export const isAnalyticsEnabled = (stored: PersistedSettings) => stored.analyticsEnabled !== false

export function createAnalytics({ backend, settings, machine, config }: AnalyticsParts) {
  let context: AnalyticsContextInput | null = null

  return new AnalyticsClient({
    send: (body, token) => backend.sendAnalytics(body, token),
    getToken: () => backend.currentAccessToken(),
    getContext() {
      context ??= readAnalyticsContext(() => ({
        appVersion: config.appVersion,
        os: machine.platform,
        osVersion: machine.osVersion,
        arch: machine.arch,
      }))
      return context
    },
    settings: {
      isEnabled: () => isAnalyticsEnabled(settings.read()),
      getInstallId: () => settings.read().installId,
      setInstallId: (installId) => settings.patch({ installId }),
    },
  })
}

interface UsageDeps {
  analytics: Pick<AnalyticsClient, 'track' | 'setEnabled'>
  settings: Pick<Settings, 'patch'>
}

export function usageMembers({ analytics, settings }: UsageDeps) {
  return {
    trackEvent: async (name, ...[params]) => analytics.track(name, params),

    async setAnalyticsEnabled(analyticsEnabled) {
      settings.patch({ analyticsEnabled })
      analytics.setEnabled(analyticsEnabled)
    },
  } satisfies Members
}
