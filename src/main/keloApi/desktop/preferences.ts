import type { AppSettings } from '@kelo/shared-types'
import type { RealMeetingStore } from '../../../services/meetingFolder/realMeetingStore.ts'
import { errorMessage } from '../../../shared/errors.ts'
import type { ModelManager } from '../../models/modelManager.ts'
import type { Settings } from '../../settings/settings.ts'
import type { Dialogs, LoginItem, Opener } from '../../shell/desktop.ts'
import type { Translator } from '../../texts/translator.ts'
import type { AccountState } from '../cloud/accountState.ts'
import { isAnalyticsEnabled } from '../cloud/usage.ts'
import type { Members } from '../members.ts'

interface PreferenceDeps {
  settings: Settings
  store: Pick<RealMeetingStore, 'baseDir' | 'rawDb' | 'setStorageDir'>
  account: Pick<AccountState, 'consentTime'>
  models: Pick<ModelManager, 'cancelDownload'>
  dialogs: Pick<Dialogs, 'pickFolder'>
  opener: Pick<Opener, 'openFolder'>
  loginItem: LoginItem
  t: Translator['t']
}

export function preferenceMembers(deps: PreferenceDeps) {
  const { settings, store, account, models, dialogs, opener, loginItem, t } = deps

  return {
    async getSettings(): Promise<AppSettings> {
      const stored = settings.read()
      return {
        storageDir: store.baseDir(),
        archiveFile: store.rawDb().name,
        openAtLogin: loginItem.isEnabled(),
        analyticsEnabled: isAnalyticsEnabled(stored),
        cloudConsentAt: account.consentTime(),
        onboardingDone: stored.onboardingDone ?? false,
        authSkipped: stored.authSkipped ?? false,
        demoSeeded: stored.demoSeeded ?? false,
        demoOpened: stored.demoOpened ?? false,
        agentAsked: stored.agentAsked ?? false,
        checklistClosed: stored.checklistClosed ?? false,
        recordMarked: stored.recordMarked ?? false,
        calendarMarked: stored.calendarMarked ?? false,
        firstStepsAutoShown: stored.firstStepsAutoShown ?? false,
      }
    },

    setOpenAtLogin: async (enabled) => loginItem.setEnabled(enabled),
    setOnboardingDone: async (onboardingDone) => settings.patch({ onboardingDone }),
    setAuthSkipped: async (authSkipped) => settings.patch({ authSkipped }),
    setDemoOpened: async (demoOpened) => settings.patch({ demoOpened }),
    setAgentAsked: async (agentAsked) => settings.patch({ agentAsked }),
    setChecklistClosed: async (checklistClosed) => settings.patch({ checklistClosed }),
    setRecordMarked: async (recordMarked) => settings.patch({ recordMarked }),
    setCalendarMarked: async (calendarMarked) => settings.patch({ calendarMarked }),
    setFirstStepsAutoShown: async (firstStepsAutoShown) => settings.patch({ firstStepsAutoShown }),

    /** The process goes on; the page reloads itself afterwards. */
    async relaunchForOnboarding() {
      models.cancelDownload()
      settings.patch({ onboardingDone: false })
    },

    /** Only later files go to the new folder. Nothing is moved. */
    async chooseStorageDir() {
      const title = t('chooseStorageDirTitle')
      const storageDir = await dialogs.pickFolder({ title, defaultPath: store.baseDir() })
      if (!storageDir) return null
      // First, or a choice that is not kept would part this run's recordings from the next.
      settings.patch({ storageDir })
      store.setStorageDir(storageDir)
      return storageDir
    },

    revealStorage: () =>
      opener.openFolder(store.baseDir()).catch((cause) => {
        throw new Error(`Kelo: failed to open storage folder: ${errorMessage(cause)}`, { cause })
      }),
  } satisfies Members
}
