// The main road through the app in the other browsers that people have, as far as they are to be had
// here: on Debian, root gets them installed.
import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { buildPages } from './build-pages.mjs'
import { installDebianPackages, isDebianRoot } from './debian-packages.mjs'
import { installPackages } from './install-packages.mjs'
import { run } from './run.mjs'

/** Each with the Debian packages of its programs. */
const ENGINES = {
  WebKit: { WebKitWebDriver: 'webkit2gtk-driver', Xvfb: 'xvfb', openbox: 'openbox' },
  Firefox: { 'firefox-esr': 'firefox-esr' },
}

const isInstalled = (program) =>
  (process.env.PATH ?? '').split(delimiter).some((folder) => existsSync(join(folder, program)))

async function isAtHand(engine) {
  const programs = Object.keys(ENGINES[engine])
  if (programs.every(isInstalled)) return true
  if (!isDebianRoot()) return false
  console.log(`Installing ${engine} for the tests (once) …`)
  const failure = await installDebianPackages(Object.values(ENGINES[engine]))
  if (failure !== undefined) console.log(failure.trim().split('\n').slice(-3).join('\n'))
  return programs.every(isInstalled)
}

const found = []
for (const engine of Object.keys(ENGINES)) {
  if (await isAtHand(engine)) found.push(engine)
  else console.log(`${engine} is not to be had here: its journey is left out.`)
}
if (found.length > 0) {
  await installPackages()
  await buildPages()
  const only = ['--grep', found.join('|')]
  process.exit(await run('playwright', ['test', '--config', 'tests/engines', ...only]))
}
