import { existsSync } from 'node:fs'
import { runQuietly } from './run.mjs'

/** Whether packages can be installed here without asking anybody. */
export const isDebianRoot = () => existsSync('/etc/debian_version') && process.getuid?.() === 0

/** Resolves to what went wrong, or to nothing. */
export async function installDebianPackages(packages) {
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
  for (const args of [['update'], ['install', '-y', '--no-install-recommends', ...packages]]) {
    const { code, output } = await runQuietly('apt-get', args, { env })
    if (code !== 0) return output
  }
}
