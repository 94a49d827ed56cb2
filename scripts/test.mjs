// Everything: the checks, then the journeys through the built app with its local server.
import { buildPages } from './build-pages.mjs'
import { installBrowser } from './install-browser.mjs'
import { installPackages } from './install-packages.mjs'
import { run } from './run.mjs'

await installPackages()
await installBrowser()

const isRight = (await run('node', ['scripts/check.mjs'])) === 0
if (!isRight) process.exit(1)
await buildPages()
console.log('Journeys …')
process.exit(await run('playwright', ['test']))
