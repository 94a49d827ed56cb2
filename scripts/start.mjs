// The whole app on one port: pages, server and demo account. `npm run dev` adds reloading on change.
import { buildPages } from './build-pages.mjs'
import { installPackages } from './install-packages.mjs'
import { run } from './run.mjs'

const dev = process.argv.includes('--dev')
await installPackages()
if (!dev) await buildPages()
process.exit(await run('tsx', dev ? ['watch', 'server/main.ts', '--dev'] : ['server/main.ts']))
