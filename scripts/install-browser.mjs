import { installDebianPackages, isDebianRoot } from './debian-packages.mjs'
import { runQuietly } from './run.mjs'

const DEBIAN_PACKAGES = ['chromium', 'fonts-noto-cjk', 'fonts-noto-color-emoji']

/** Makes sure that the tests find a Chromium, and on Debian the fonts that Chinese texts need. */
export async function installBrowser() {
  const { chromiumPath } = await import('./chromium.mjs')
  if (chromiumPath()) return
  console.log('Installing Chromium for the tests (once) …')
  const failure = isDebianRoot()
    ? await installDebianPackages(DEBIAN_PACKAGES)
    : await installFromPlaywright()
  if (failure === undefined) return
  console.error(failure)
  console.error('Chromium could not be installed. Install it, or set ORBEL_CHROMIUM to its path.')
  process.exit(1)
}

async function installFromPlaywright() {
  const { code, output } = await runQuietly('playwright', ['install', 'chromium'])
  if (code !== 0) return output
}
