import path from 'node:path'

/** Where the demo meeting's narration lies: among the resources, or in the checkout's. */
export function demoAudioPath(isPackaged: boolean, resourcesPath: string, mainDir: string): string {
  const resources = isPackaged ? resourcesPath : path.join(mainDir, '..', '..', 'resources')
  return path.join(resources, 'demo', 'demo-intro.wav')
}
