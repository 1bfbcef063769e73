/*
 * Connects the channels for links, permissions, settings and analytics to the API. Settings
 * switches are checked by a schema, link targets are only turned into text, and analytics events
 * have a parser of their own.
 */
import * as schemas from '@kelo/validation'
import type { KeloApi } from '../../../shared/api/index.ts'
import { parseTrackInput } from '../../analytics/trackInput.ts'
import { parsed, type SomeHandlers } from '../handlers.ts'

export function systemHandlers(api: KeloApi) {
  // Two schemas serve many switches: openAtLoginSchema also checks the analytics switch, and
  // onboardingDoneSchema checks eight flags from onboarding to the first steps. A change made for
  // one switch therefore changes the others. String() makes text of any target, so a missing one
  // arrives as "undefined" and the operation must refuse it.
  return {
    // The operations themselves decide what may be opened.
    'kelo:openExternal': (target) => api.openExternal(String(target)),
    'kelo:openThirdPartyUrl': (url) => api.openThirdPartyUrl(String(url)),

    'kelo:getMediaPermissions': () => api.getMediaPermissions(),
    'kelo:requestMicPermission': () => api.requestMicPermission(),
    'kelo:openMicPrivacySettings': () => api.openMicPrivacySettings(),
    'kelo:openSystemAudioPrivacySettings': () => api.openSystemAudioPrivacySettings(),

    'kelo:getSettings': () => api.getSettings(),
    'kelo:relaunchForOnboarding': () => api.relaunchForOnboarding(),
    'kelo:chooseStorageDir': () => api.chooseStorageDir(),
    'kelo:revealStorage': () => api.revealStorage(),
    'kelo:setOpenAtLogin': parsed(schemas.openAtLoginSchema, (on) => api.setOpenAtLogin(on)),
    'kelo:setAnalyticsEnabled': parsed(schemas.openAtLoginSchema, (on) =>
      api.setAnalyticsEnabled(on),
    ),
    'kelo:setOnboardingDone': parsed(schemas.onboardingDoneSchema, (on) =>
      api.setOnboardingDone(on),
    ),
    'kelo:setAuthSkipped': parsed(schemas.onboardingDoneSchema, (on) => api.setAuthSkipped(on)),
    'kelo:setDemoOpened': parsed(schemas.onboardingDoneSchema, (on) => api.setDemoOpened(on)),
    'kelo:setAgentAsked': parsed(schemas.onboardingDoneSchema, (on) => api.setAgentAsked(on)),
    'kelo:setChecklistClosed': parsed(schemas.onboardingDoneSchema, (on) =>
      api.setChecklistClosed(on),
    ),
    'kelo:setRecordMarked': parsed(schemas.onboardingDoneSchema, (on) => api.setRecordMarked(on)),
    'kelo:setCalendarMarked': parsed(schemas.onboardingDoneSchema, (on) =>
      api.setCalendarMarked(on),
    ),
    'kelo:setFirstStepsAutoShown': parsed(schemas.onboardingDoneSchema, (on) =>
      api.setFirstStepsAutoShown(on),
    ),

    'kelo:trackEvent': (payload) => {
      // Parsed before the API is touched, so if the parser throws, no event is sent.
      const { name, params } = parseTrackInput(payload)
      // The analytics client holds every event against the catalog, so any name may pass here.
      const untyped = api as { trackEvent(name: string, params: unknown): Promise<void> }
      // Called as a method of the same object, since the cast changes only the type and `this` is
      // still the API.
      return untyped.trackEvent(name, params)
    },
  } satisfies SomeHandlers
}
