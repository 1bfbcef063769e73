import type { AppWindow, Shell } from '../shell/shell.ts'

const CAPTURE_PERMISSIONS = new Set(['media', 'display-capture', 'audioCapture'])

/** Lets our own page, and no other, record the microphone and the computer's sound. */
export function allowCapture(
  { capture, machine }: Pick<Shell, 'capture' | 'machine'>,
  isMainWindow: (window: AppWindow) => boolean,
): void {
  capture.onPermissionRequest(
    ({ permission, window }) =>
      CAPTURE_PERMISSIONS.has(permission) && window !== null && isMainWindow(window),
  )

  capture.onDisplayMediaRequest(async () => {
    // Windows hands out its sound only together with a screen; the page stops that track at once.
    if (machine.platform !== 'win32') return undefined
    try {
      const [screen] = await capture.listScreens()
      return screen
    } catch (error) {
      console.error('Kelo: screen source lookup failed — system audio may be unavailable', error)
      return undefined
    }
  })
}
