import type { AppSettings, ModelStatus } from '@kelo/shared-types'
import type { KeloApi } from '../../../shared/api/index.ts'

// They never change, so every load of the demo is a first run.
const SETTINGS: AppSettings = {
  storageDir: '~/Kelo/meetings',
  archiveFile: '~/Kelo/index.db',
  openAtLogin: false,
  onboardingDone: false,
  analyticsEnabled: true,
  cloudConsentAt: null,
  authSkipped: false,
  demoSeeded: false,
  demoOpened: false,
  agentAsked: false,
  checklistClosed: false,
  recordMarked: false,
  calendarMarked: false,
  firstStepsAutoShown: false,
}

/** A computer that grants everything, downloads in no time and cancels every dialog. */
export function deviceOperations() {
  let hasModels = false

  async function getModelStatus(): Promise<ModelStatus> {
    return hasModels ? { state: 'ready', progress: 100 } : { state: 'absent', progress: 0 }
  }

  return {
    getModelStatus,
    retryEmbeddingDownload: getModelStatus,
    startModelDownload() {
      hasModels = true
      return getModelStatus()
    },
    cancelModelDownload() {
      hasModels = false
      return getModelStatus()
    },

    getMediaPermissions: async () => ({ microphone: 'granted' }),
    requestMicPermission: async () => true,
    getSettings: async () => ({ ...SETTINGS }),
    chooseStorageDir: async () => null,
    saveText: async () => false,
  } satisfies Partial<KeloApi>
}
