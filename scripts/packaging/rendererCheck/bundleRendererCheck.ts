import path from 'node:path'
import { build } from 'vite'

/** One script for Electron to start, holding the main process's own rules. Gives its path. */
export async function bundleRendererCheck(outDir: string): Promise<string> {
  await build({
    configFile: false,
    publicDir: false,
    logLevel: 'warn',
    ssr: { noExternal: true, external: ['electron'] },
    build: {
      ssr: path.join(import.meta.dirname, 'electronMain.ts'),
      outDir,
      emptyOutDir: true,
      rolldownOptions: { output: { entryFileNames: 'index.js' } },
    },
  })
  return path.join(outDir, 'index.js')
}
