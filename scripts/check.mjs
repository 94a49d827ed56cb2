// Types, lint and unit tests: the habit while working. `npm run check -- src/vault src/api` lints and
// tests those folders only, with the tests of them that stand elsewhere.

import { relative } from 'node:path'
import { wrongImports } from './folder-order.mjs'
import { installBrowser } from './install-browser.mjs'
import { installPackages } from './install-packages.mjs'
import { run, runQuietly } from './run.mjs'

await installPackages()
await installBrowser()

/** Tests that stand apart from what they test. */
const TESTED_ELSEWHERE = {
  'server/client-tests': [
    ...['platform', 'foundation', 'api', 'vault', 'engine', 'client', 'computer'].map(
      (name) => `src/${name}`,
    ),
    ...['account', 'agent', 'chats', 'computer', 'core', 'mcp', 'model', 'orbels', 'sync'].map(
      (name) => `server/${name}`,
    ),
  ],
  'server/sync': ['src/vault'],
  'server/miniprog/programs.test.ts': ['src/miniprog'],
}

const folders = process.argv.slice(2).map((folder) => relative('', folder))
const liesIn = (path, folder) => `${path}/`.startsWith(`${folder}/`)
const isChecked = (path) => folders.some((folder) => liesIn(folder, path) || liesIn(path, folder))
const furtherTests = Object.keys(TESTED_ELSEWHERE).filter((tests) =>
  TESTED_ELSEWHERE[tests].some(isChecked),
)

/** Everywhere: a change in one folder breaks the types of others. */
async function checkTypes() {
  const results = await Promise.all(
    ['tsconfig.json', 'tsconfig.node.json'].map((project) =>
      runQuietly('tsc', ['--pretty', 'false', '-p', project]),
    ),
  )
  const errors = results
    .flatMap((result) => result.output.split(/\n(?=\S)/))
    .filter((error) => error.trim())
  for (const error of new Set(errors)) console.error(error.trimEnd())
  return errors.length === 0
}

const lintAndFormat = async () =>
  (await run('biome', [
    'check',
    '--error-on-warnings',
    ...(folders.length > 0 ? folders : ['.']),
  ])) === 0

function folderOrder() {
  const wrong = wrongImports()
  for (const line of wrong) console.error(line)
  return wrong.length === 0
}

const unitTests = async () =>
  (await run('vitest', ['run', '--passWithNoTests', ...folders, ...furtherTests])) === 0

const steps = {
  Types: checkTypes,
  'Order of the folders': folderOrder,
  'Lint and format': lintAndFormat,
  'Unit tests': unitTests,
}
const failed = []
for (const [name, step] of Object.entries(steps)) {
  console.log(`${name} …`)
  if (!(await step())) failed.push(name)
}

console.log(failed.length ? `\nFailed: ${failed.join(', ')}` : '\nAll checks passed')
process.exit(failed.length ? 1 : 0)
