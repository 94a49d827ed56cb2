// How fast the built app is, in one table. Times depend on the machine; the ratios should not.
// `npm run bench -- Scrolling` measures one part.
import { buildPages } from './build-pages.mjs'
import { installBrowser } from './install-browser.mjs'
import { installPackages } from './install-packages.mjs'
import { run } from './run.mjs'

await installPackages()
await installBrowser()
await buildPages()
process.exit(await run('tsx', ['tests/bench/main.ts', ...process.argv.slice(2)]))
