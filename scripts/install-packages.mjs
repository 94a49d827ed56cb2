import { createHash } from 'node:crypto'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { runQuietly } from './run.mjs'

const MARK = 'node_modules/.orbel-installed'

/** Installs the packages of package-lock.json unless node_modules already holds exactly them. */
export async function installPackages() {
  const lock = createHash('sha256').update(readFileSync('package-lock.json')).digest('hex')
  if (existsSync(MARK) && readFileSync(MARK, 'utf8') === lock) return
  console.log('Installing packages (once; about a minute on a slow connection) …')
  const { code, output } = await runQuietly('npm', ['ci', '--no-audit', '--no-fund'])
  if (code !== 0) {
    console.error(output)
    console.error(
      'The packages could not be installed. Check the network, then run the command again.',
    )
    process.exit(1)
  }
  writeFileSync(MARK, lock)
}
