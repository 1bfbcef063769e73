import { defineConfig } from '@playwright/test'

export default defineConfig({
  testDir: 'test/electron',
  testMatch: '**/*.e2e.ts',
  globalSetup: './test/electron/support/globalSetup.ts',
  fullyParallel: true,
  workers: 4,
  forbidOnly: Boolean(process.env.CI),
  retries: process.env.CI ? 1 : 0,
  // Generous limits: a slow machine must not fail a test, only a hang.
  timeout: 180_000,
  expect: { timeout: 40_000 },
  reporter: [['dot'], ['./test/electron/support/totalsReporter.ts']],
})
