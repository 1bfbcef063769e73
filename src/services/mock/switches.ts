// Two keys of local storage steer the demo. Every call reads them anew, so no reload is needed.

const SCENARIO_KEY = 'kelo.mockScenario'
const OVERLAY_KEY = 'kelo.mockOverlay'

const OVERLAYS = [
  'offline',
  'wrongCode',
  'tooMany',
  'resend429',
  'loginInvalid',
  'registerTaken',
  'registerOffline',
  'pickNote',
  'slow',
] as const

export type MockOverlay = (typeof OVERLAYS)[number]

/** Who is signed in: nobody, an account that has yet to enter its code, or a confirmed one. */
export type MockScenario = 'guest' | 'awaiting' | 'verified'

function read(key: string): string {
  try {
    return localStorage.getItem(key) ?? ''
  } catch {
    // A browser that forbids storage gets the plain demo.
    return ''
  }
}

export function mockScenario(): MockScenario {
  const stored = read(SCENARIO_KEY)
  return stored === 'guest' || stored === 'awaiting' ? stored : 'verified'
}

/** The passing states that are switched on, from a list with commas. */
export function mockOverlays(): Set<MockOverlay> {
  const named = read(OVERLAY_KEY)
    .split(',')
    .map((name) => name.trim())
  return new Set(OVERLAYS.filter((overlay) => named.includes(overlay)))
}
