import { defineConfig } from '@playwright/test'
import { chromiumPath, QUIET_CHROMIUM_FLAGS } from './scripts/chromium.mjs'

export default defineConfig({
  testDir: 'tests',
  testMatch: '**/*.journey.ts',
  fullyParallel: true,
  workers: 4,
  timeout: 60_000,
  reporter: 'list',
  use: {
    viewport: { width: 390, height: 844 },
    hasTouch: true,
    locale: 'en-US',
    launchOptions: { executablePath: chromiumPath(), args: QUIET_CHROMIUM_FLAGS },
  },
})
