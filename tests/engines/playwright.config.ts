import { defineConfig } from '@playwright/test'

/** The other journeys have Chromium; these bring their own browsers. */
export default defineConfig({
  testMatch: 'main-road.ts',
  timeout: 240_000,
  // These browsers have bad moments of their own on a machine at its limits.
  retries: 2,
  workers: 1,
  reporter: 'list',
})
