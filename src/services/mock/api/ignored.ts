/*
 * Maps many operations of the API to one shared function that does nothing, so callers can await
 * them as usual.
 */
import type { KeloApi } from '../../../shared/api/index.ts'

/**
 * It declares no parameters, which TypeScript accepts in place of operations that take some. An
 * operation whose caller reads a result can't be mapped here, since the promise resolves with
 * undefined.
 */
async function ignore(): Promise<void> {}

/** What has nothing to act on in a browser tab succeeds and changes nothing. */
export const IGNORED_OPERATIONS = {
  cancelSignIn: ignore,
  changePassword: ignore,
  openExternal: ignore,
  openThirdPartyUrl: ignore,
  cancelTranscribeDeferred: ignore,
  cancelDiarization: ignore,
  cancelRecording: ignore,
  cancelImport: ignore,
  openMicPrivacySettings: ignore,
  openSystemAudioPrivacySettings: ignore,
  setOpenAtLogin: ignore,
  setOnboardingDone: ignore,
  setAuthSkipped: ignore,
  setDemoOpened: ignore,
  setAgentAsked: ignore,
  setChecklistClosed: ignore,
  setRecordMarked: ignore,
  setCalendarMarked: ignore,
  setFirstStepsAutoShown: ignore,
  relaunchForOnboarding: ignore,
  revealStorage: ignore,
  cancelAgentStream: ignore,
  appendAgentMessage: ignore,
  deleteAgentConversation: ignore,
  renameAgentConversation: ignore,
  trackEvent: ignore,
  setAnalyticsEnabled: ignore,
  setCloudConsent: ignore,
  reacceptPdnConsent: ignore,
} satisfies Partial<KeloApi>
