// Everything: the checks, then the journeys through the built app with its local server.
import { installBrowser } from './install-browser.mjs'
import { installPackages } from './install-packages.mjs'
import { run } from './run.mjs'

await installPackages()
await installBrowser()

const steps = [
  ['node', ['scripts/check.mjs']],
  ['npx', ['vite', 'build', '--logLevel', 'warn']],
  ['npx', ['playwright', 'test']],
]
for (const [command, args] of steps) {
  const code = await run(command, args)
  if (code !== 0) process.exit(code)
}
