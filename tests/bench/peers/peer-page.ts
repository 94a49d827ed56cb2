import { resolve } from 'node:path'
import type { Browser, Page } from '@playwright/test'
import react from '@vitejs/plugin-react'
import { build } from 'vite'

/** An empty page of a phone's size with the script of one peer. */
export async function openPeer(browser: Browser, name: string): Promise<Page> {
  const page = await browser.newPage({ viewport: { width: 390, height: 844 }, hasTouch: true })
  await page.setContent('<!doctype html><body style="margin: 0"></body>')
  await page.addScriptTag({ content: await buildPeer(`${name}.tsx`) })
  return page
}

/** The script of one peer, built like the app. */
export async function buildPeer(file: string): Promise<string> {
  const built = await build({
    configFile: false,
    logLevel: 'error',
    plugins: [react()],
    resolve: {
      // Not the module of this name that only Node has.
      alias: { '@': resolve('src'), events: resolve('node_modules/events/events.js') },
    },
    define: { 'process.env.NODE_ENV': '"production"', global: 'globalThis' },
    build: {
      write: false,
      lib: { entry: `tests/bench/peers/${file}`, formats: ['iife'], name: 'peer' },
    },
  })
  const [bundle] = Array.isArray(built) ? built : [built]
  return bundle && 'output' in bundle ? bundle.output[0].code : ''
}
