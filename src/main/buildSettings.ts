/*
 * Collects the constants that the build fills in into the one settings object that the application
 * starts with. Empty update keys are dropped, so `updatePublicKeys` holds zero to two entries, in
 * the order in which they are declared below.
 */
import type { BuildSettings } from './app/environment.ts'

// An installed application inherits no environment, so the build writes these into the bundle.
declare const __APP_VERSION__: string
declare const __KELO_API_BASE_URL__: string
declare const __KELO_MODELS_BASE_URL__: string
declare const __KELO_UPDATE_PUBLIC_KEY__: string
declare const __KELO_UPDATE_PUBLIC_KEY_NEXT__: string
declare const __KELO_SUPPORT_EMAIL__: string
declare const __KELO_PARTNERSHIP_URL__: string

export const BUILD_SETTINGS: BuildSettings = {
  version: __APP_VERSION__,
  apiBaseUrl: __KELO_API_BASE_URL__,
  modelsBaseUrl: __KELO_MODELS_BASE_URL__,
  updatePublicKeys: [__KELO_UPDATE_PUBLIC_KEY__, __KELO_UPDATE_PUBLIC_KEY_NEXT__].filter(Boolean),
  supportEmail: __KELO_SUPPORT_EMAIL__,
  partnershipUrl: __KELO_PARTNERSHIP_URL__,
}
