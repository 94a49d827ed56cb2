import type { Browser, Page } from '@playwright/test'
import react from '@vitejs/plugin-react'
import { build } from 'vite'

/** An empty page of a phone's size with the script of one peer, built like the app. */
export async function openPeer(browser: Browser, name: string): Promise<Page> {
  const built = await build({
    configFile: false,
    logLevel: 'error',
    plugins: [react()],
    define: { 'process.env.NODE_ENV': '"production"' },
    build: {
      write: false,
      lib: { entry: `tests/bench/peers/${name}.tsx`, formats: ['iife'], name: 'peer' },
    },
  })
  const [bundle] = Array.isArray(built) ? built : [built]
  const code = bundle && 'output' in bundle ? bundle.output[0].code : ''
  const page = await browser.newPage({ viewport: { width: 390, height: 844 }, hasTouch: true })
  await page.setContent('<!doctype html><body style="margin: 0"></body>')
  await page.addScriptTag({ content: code })
  return page
}
