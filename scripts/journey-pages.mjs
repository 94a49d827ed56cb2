import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { buildOwnPages } from './build-pages.mjs'

/** Each run of journeys has the newest pages, and keeps them whatever is built meanwhile. */
export default async function prepareJourneys() {
  const folder = mkdtempSync(join(tmpdir(), 'orbel-pages-'))
  // Also where the build fails or is stopped, which ends the run at once.
  process.once('exit', () => rmSync(folder, { recursive: true, force: true }))
  await buildOwnPages(folder)
  process.env.ORBEL_PAGES = folder
}
