import path from 'node:path'
import react from '@vitejs/plugin-react'
import { defineConfig, type EnvironmentOptions } from 'vite'
import manifest from './package.json' with { type: 'json' }
import { bakedConstants } from './scripts/lib/bakedSettings.ts'

const fromRoot = (...parts: string[]) => path.join(import.meta.dirname, ...parts)

function bundle(
  folder: string,
  entries: Record<string, string>,
  format: 'es' | 'cjs' | 'iife' = 'es',
): EnvironmentOptions {
  return {
    consumer: 'server',
    keepProcessEnv: true,
    resolve: {
      noExternal: true,
      external: [
        'electron',
        '@napi-rs/keyring',
        'ffmpeg-static',
        'ws',
        ...Object.keys(manifest.dependencies),
      ],
    },
    build: {
      outDir: fromRoot('out', folder),
      emptyOutDir: true,
      copyPublicDir: false,
      // Crash logs stay readable, and the release checks can find the baked values.
      minify: false,
      rolldownOptions: {
        input: Object.fromEntries(
          Object.entries(entries).map(([name, file]) => [name, fromRoot(file)]),
        ),
        output: {
          format,
          entryFileNames: format === 'cjs' ? '[name].cjs' : '[name].js',
          chunkFileNames: 'chunks/[name]-[hash].js',
        },
      },
    },
  }
}

export default defineConfig({
  root: fromRoot('src/renderer'),
  cacheDir: fromRoot('node_modules/.vite'),
  base: './',
  plugins: [react()],
  define: { ...bakedConstants(process.env), __KELO_WEB_MOCK__: 'false' },
  builder: {},
  environments: {
    client: {
      build: {
        outDir: fromRoot('out/renderer'),
        emptyOutDir: true,
        // The content-security policy admits fonts as files only.
        assetsInlineLimit: (file) => (file.endsWith('.woff2') ? false : undefined),
        // The page is read from the local disk, where one large script costs nothing.
        chunkSizeWarningLimit: 4000,
      },
    },
    main: bundle('main', {
      index: 'src/main/index.ts',
      asrWorker: 'src/main/asr/worker/asrWorker.ts',
      diarWorker: 'src/main/asr/worker/diarWorker.ts',
      embeddingWorker: 'src/main/models/embedding/embeddingWorker.ts',
    }),
    // A sandboxed bridge script cannot be a module.
    bridge: bundle('bridge', { index: 'bridge/index.ts' }, 'cjs'),

    // The browser host has folders of its own, which no package takes.
    browserMain: bundle('browser-main', { index: 'src/main/browser.ts' }),
    browserBridge: bundle('browser-bridge', { index: 'bridge/browser/index.ts' }, 'iife'),
  },
})
