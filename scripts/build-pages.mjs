import { createHash } from 'node:crypto'
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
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

/** Builds the local server's pages unless they stand there already, made from these very sources. */
export async function buildPages() {
  const wanted = fingerprint()
  if (existsSync(MARK) && readFileSync(MARK, 'utf8') === wanted) return
  console.log('Building the app …')
  const { code, output } = await runQuietly('vite', [
    'build',
    '--outDir',
    FOLDER,
    '--logLevel',
    'warn',
  ])
  if (code !== 0) {
    console.error(output)
    process.exit(1)
  }
  writeFileSync(MARK, wanted)
}
