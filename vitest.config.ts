/*
 * Splits the tests into a plain Node project and a jsdom one, which both inherit the shared time
 * limits and mock resets through `extends`.
 */
import { defineConfig } from 'vitest/config'
import manifest from './package.json' with { type: 'json' }

/**
 * The file name picks the project: `src/a.test.ts` runs in node, `src/a.test.tsx` and
 * `src/a.dom.test.ts` in dom. Without node's second exclude, the last would run in both, since
 * `*.test.ts` matches it too.
 */
export default defineConfig({
  test: {
    // Many tests start real workers and servers; the limit only has to catch a hang.
    testTimeout: 120_000,
    hookTimeout: 60_000,
    expect: { poll: { timeout: 30_000 } },
    restoreMocks: true,
    unstubEnvs: true,
    unstubGlobals: true,
    silent: 'passed-only',
    projects: [
      {
        extends: true,
        test: {
          name: 'node',
          include: ['{src,packages,bridge,scripts,test}/**/*.test.ts'],
          exclude: ['**/node_modules/**', '**/*.dom.test.ts'],
        },
      },
      {
        extends: true,
        define: { __APP_VERSION__: JSON.stringify(manifest.version) },
        test: {
          name: 'dom',
          environment: 'jsdom',
          include: ['{src,packages}/**/*.test.tsx', '{src,packages,bridge}/**/*.dom.test.ts'],
          setupFiles: ['test/support/page/domSetup.ts'],
        },
      },
    ],
  },
})
