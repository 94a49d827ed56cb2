import { createHash } from 'node:crypto'
import { cpSync, existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { runQuietly } from './run.mjs'

/** `dist/` is left to whoever builds the app for a phone or for another server. */
const FOLDER = '.cache/pages'
const MARK = `${FOLDER}/.built-from`
const SOURCES = ['src', 'public', 'index.html', 'vite.config.ts', 'package-lock.json']

function* files(path) {
  if (!existsSync(path)) return
  const entries = readdirSync(path, { withFileTypes: true })
  for (const entry of entries.sort((a, b) => (a.name < b.name ? -1 : 1))) {
    const child = join(path, entry.name)
    if (entry.isDirectory()) yield* files(child)
    else yield child
  }
}

function fingerprint() {
  const hash = createHash('sha256')
  for (const [name, value] of Object.entries(process.env).sort()) {
    if (name.startsWith('ORBEL_BUILD_')) hash.update(`${name}=${value}\n`)
  }
  for (const source of SOURCES) {
    const paths = /\.\w+$/.test(source) ? [source] : files(source)
    for (const path of paths) hash.update(path).update(readFileSync(path))
  }
  return hash.digest('hex')
}

const areBuiltFrom = (sources) => existsSync(MARK) && readFileSync(MARK, 'utf8') === sources

async function build(folder, ...options) {
  console.log('Building the app …')
  const args = ['build', '--outDir', folder, '--logLevel', 'warn', ...options]
  const { code, output } = await runQuietly('vite', args)
  if (code !== 0) {
    console.error(output)
    process.exit(1)
  }
}

/** Builds the local server's pages unless they stand there already, made from these very sources. */
export async function buildPages() {
  const sources = fingerprint()
  if (areBuiltFrom(sources)) return
  await build(FOLDER)
  writeFileSync(MARK, sources)
}

/** The same pages in a folder that nobody else writes to; so it may be filled beside another build. */
export async function buildOwnPages(folder) {
  if (areBuiltFrom(fingerprint())) cpSync(FOLDER, folder, { recursive: true })
  else await build(folder, '--bypass-lock')
}
