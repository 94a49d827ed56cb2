import { playwright } from '@vitest/browser-playwright'
import { defineConfig, mergeConfig } from 'vitest/config'
import { chromiumPath, QUIET_CHROMIUM_FLAGS } from './scripts/chromium.mjs'
import viteConfig from './vite.config.ts'

export default mergeConfig(
  viteConfig,
  defineConfig({
    test: {
      // What the app logs matters only where a test fails.
      silent: 'passed-only',
      setupFiles: ['src/foundation/strings/screen-texts.ts'],
      // A busy machine may take many seconds for what is there at once on a quiet one.
      testTimeout: 60_000,
      hookTimeout: 60_000,
      expect: { poll: { timeout: 25_000 } },
      // Gestures have a pace that a machine at its limits can miss. The report names who needed it.
      retry: 1,
      // A line for the console that comes after the last test of a file would fail the whole run by chance.
      onUnhandledError: ({ message }) => !/"onUserConsoleLog" was pending/.test(message),
      browser: { connectTimeout: 300_000 },
      projects: [
        {
          extends: true,
          test: {
            name: 'node',
            include: ['{src,server,scripts}/**/*.test.ts'],
            exclude: ['**/*.browser.test.*'],
            environment: 'node',
          },
        },
        {
          extends: true,
          // Loaded on demand by the app: found late, they would reload the page amid the tests.
          optimizeDeps: {
            include: [
              '@codemirror/autocomplete',
              '@codemirror/commands',
              '@codemirror/lang-markdown',
              '@codemirror/language',
              '@codemirror/search',
              '@codemirror/state',
              '@codemirror/view',
              '@lezer/highlight',
              '@lezer/markdown',
              '@noble/hashes/legacy.js',
              '@noble/hashes/sha2.js',
              '@noble/hashes/utils.js',
              'fflate',
              'idb',
              'katex',
              'pdfjs-dist/legacy/build/pdf.mjs',
              'react-dom/client',
              'react-markdown',
              'remark-gfm',
              'remark-math',
              'rehype-katex',
              'virtua',
            ],
          },
          test: {
            name: 'browser',
            include: ['src/**/*.browser.test.ts', 'src/**/*.test.tsx'],
            browser: {
              enabled: true,
              headless: true,
              screenshotFailures: false,
              viewport: { width: 390, height: 844 },
              provider: playwright({
                launchOptions: { executablePath: chromiumPath(), args: QUIET_CHROMIUM_FLAGS },
              }),
              instances: [{ browser: 'chromium' }],
            },
          },
        },
      ],
    },
  }),
)
