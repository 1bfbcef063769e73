import { defineConfig } from '@playwright/test'
import { findChromium } from './scripts/lib/systemTools.ts'
import { fakeMicrophoneArguments } from './test/e2e/support/fakeMicrophone.ts'

export default defineConfig({
  testDir: 'test/e2e',
  testMatch: '**/*.e2e.ts',
  globalSetup: './test/e2e/support/globalSetup.ts',
  fullyParallel: true,
  forbidOnly: Boolean(process.env.CI),
  // The report names a journey that needed a second try as flaky; that is to be mended, too.
  retries: process.env.CI ? 1 : 0,
  // Generous limits: a slow machine must not fail a test, only a hang.
  timeout: 180_000,
  expect: { timeout: 40_000 },
  reporter: 'dot',
  use: {
    viewport: { width: 1280, height: 800 },
    actionTimeout: 20_000,
    launchOptions: { executablePath: findChromium(), args: fakeMicrophoneArguments() },
    screenshot: 'only-on-failure',
  },
})
