import { createHash } from 'node:crypto'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { runQuietly } from './run.mjs'

const MARK = 'node_modules/.orbel-installed'
const NPM_OPTIONS = [
  '--no-audit',
  '--no-fund',
  // Names a Node that is too old; the build would only crash.
  '--engine-strict',
  // Without a connection npm would stay silent for a minute and a half.
  '--fetch-retry-mintimeout=1000',
  '--fetch-retry-maxtimeout=5000',
]

/** Installs the packages of package-lock.json unless node_modules already holds exactly them. */
export async function installPackages() {
  const lock = createHash('sha256').update(readFileSync('package-lock.json')).digest('hex')
  if (existsSync(MARK) && readFileSync(MARK, 'utf8') === lock) return
  console.log('Installing packages (once; about a minute on a slow connection) …')
  // After Ctrl-C npm tidies up for some seconds.
  const sayStopping = () => console.log('Stopping …')
  process.once('SIGINT', sayStopping)
  const { code, output } = await runQuietly('npm', ['ci', ...NPM_OPTIONS])
  process.off('SIGINT', sayStopping)
  if (code !== 0) {
    console.error(output)
    console.error('The packages could not be installed; the lines above say why.')
    process.exit(1)
  }
  writeFileSync(MARK, lock)
}
