// The UI passes these tokens to `openExternal` in place of an address, and only the main process
// knows where they lead. They cannot collide with a site path, which begins with "/".

export const CONTACT_TARGETS = {
  support: 'contact:support',
  partnership: 'contact:partnership',
} as const

/** The licence text of the models and fonts. */
export const LICENSES_TARGET = 'licenses:models'
