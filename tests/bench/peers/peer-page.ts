import { resolve } from 'node:path'
import type { Browser, Page } from '@playwright/test'
import react from '@vitejs/plugin-react'
import { build } from 'vite'
import { PHONE } from '../page-work'

/** An empty page of a phone's size with the script of one peer. */
export async function openPeer(browser: Browser, name: string): Promise<Page> {
  const page = await browser.newPage(PHONE)
  await page.setContent(
    '<!doctype html><meta name="viewport" content="width=device-width"><body style="margin: 0"></body>',
  )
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
      // The module of this name is one that only Node has.
      alias: { '@': resolve('src'), events: resolve('tests/bench/peers/events.ts') },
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
