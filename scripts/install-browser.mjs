import { existsSync } from 'node:fs'
import { runQuietly } from './run.mjs'

const DEBIAN_PACKAGES = ['chromium', 'fonts-noto-cjk', 'fonts-noto-color-emoji']

/** Makes sure that the tests find a Chromium, and on Debian the fonts that Chinese texts need. */
export async function installBrowser() {
  const { chromiumPath } = await import('./chromium.mjs')
  if (chromiumPath()) return
  console.log('Installing Chromium for the tests (once) …')
  const asDebianRoot = existsSync('/etc/debian_version') && process.getuid?.() === 0
  const steps = asDebianRoot
    ? [
        ['apt-get', ['update']],
        ['apt-get', ['install', '-y', '--no-install-recommends', ...DEBIAN_PACKAGES]],
      ]
    : [['playwright', ['install', 'chromium']]]
  for (const [command, args] of steps) {
    const { code, output } = await runQuietly(command, args, {
      env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
    })
    if (code === 0) continue
    console.error(output)
    console.error('Chromium could not be installed. Install it, or set ORBEL_CHROMIUM to its path.')
    process.exit(1)
  }
}
