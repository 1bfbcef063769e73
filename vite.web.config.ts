// The web demo: the same page as the desktop's, with everything behind it kept in memory.

import path from 'node:path'
import react from '@vitejs/plugin-react'
import { defineConfig } from 'vite'
import { bakedConstants } from './scripts/lib/bakedSettings.ts'

const fromRoot = (folder: string) => path.join(import.meta.dirname, folder)

export default defineConfig({
  root: fromRoot('src/renderer'),
  cacheDir: fromRoot('node_modules/.vite/web'),
  base: './',
  plugins: [react()],
  define: { ...bakedConstants(process.env), __KELO_WEB_MOCK__: 'true' },
  // The demo's switches live in local storage, which belongs to the port.
  server: { port: 5182, strictPort: true },
  build: { outDir: fromRoot('dist-web'), emptyOutDir: true, chunkSizeWarningLimit: 4000 },
})
