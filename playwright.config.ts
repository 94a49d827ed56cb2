import { defineConfig } from '@playwright/test'
import { chromiumPath, QUIET_CHROMIUM_FLAGS } from './scripts/chromium.mjs'

export default defineConfig({
  testDir: 'tests',
  testMatch: '**/*.journey.ts',
  globalSetup: './scripts/journey-pages.mjs',
  fullyParallel: true,
  workers: 4,
  // For machines that are busy with other work: a quiet one needs a tenth of it.
  timeout: 240_000,
  expect: { timeout: 20_000 },
  // Gestures have a pace that a machine at its limits can miss. The report calls such a test flaky.
  retries: 1,
  reporter: 'list',
  use: {
    viewport: { width: 390, height: 844 },
    hasTouch: true,
    locale: 'en-US',
    launchOptions: { executablePath: chromiumPath(), args: QUIET_CHROMIUM_FLAGS },
  },
})
