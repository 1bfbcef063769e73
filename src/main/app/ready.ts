import path from 'node:path'
import { allowCapture } from './capturePermissions.ts'
import type { AppContext } from './context.ts'
import { devServerUrl } from './environment.ts'
import { APP_SCHEME, createAppSchemeHandler } from './schemes/appScheme.ts'

function servePage({ shell, env }: AppContext): void {
  if (devServerUrl(env, shell.program.isPackaged)) return
  const uiFolder = path.resolve(shell.paths.mainCode, '../renderer')
  shell.schemes.serve(APP_SCHEME, createAppSchemeHandler(uiFolder))
}

/** Everything that the page may ask for is in place before its window opens. */
export async function runWhenReady(context: AppContext): Promise<void> {
  const { shell, window, outsideRequests } = context

  allowCapture(shell, window.is)
  servePage(context)
  outsideRequests.handleArgv()
  window.open()
}
