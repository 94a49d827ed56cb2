import { readdirSync, readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import type { VaultFiles } from '../sync/vault-files'
import { PROGRAMS } from './program/program-store'

const FOLDER = fileURLToPath(new URL('./programs', import.meta.url))

/** The programs that come with the server, by package, each with its files. */
export function sampleProgram(pkg: string): Map<string, string> {
  const entries = readdirSync(`${FOLDER}/${pkg}`, { recursive: true, withFileTypes: true })
  const paths = entries
    .filter((entry) => entry.isFile())
    .map((entry) => `${entry.parentPath}/${entry.name}`.slice(FOLDER.length + pkg.length + 2))
  return new Map(
    paths.sort().map((path) => [path, readFileSync(`${FOLDER}/${pkg}/${path}`, 'utf8')]),
  )
}

export const SAMPLE_PROGRAMS = readdirSync(FOLDER).sort()

export function installSamplePrograms(files: VaultFiles): void {
  for (const pkg of SAMPLE_PROGRAMS) {
    for (const [path, text] of sampleProgram(pkg)) files.write(`${PROGRAMS}/${pkg}/${path}`, text)
  }
}

/** How the fields of earlier samples heard Enter: the answer `false` for any other key cancelled it. */
const CANCELS_LETTERS =
  /(\.onkeydown = \(event\) => )(event\.key === 'Enter' && !event\.isComposing && \w+\(\))$/m

/** Mends the fields of programs that an account has had for long; other changes to them stay. */
export function mendSamplePrograms(files: Pick<VaultFiles, 'list' | 'readText' | 'write'>): void {
  for (const { path } of files.list(PROGRAMS)) {
    const text = path.endsWith('.html') ? files.readText(path) : undefined
    const mended = text?.replace(CANCELS_LETTERS, '$1{ if (event.keyCode !== 229) $2 }')
    if (mended && mended !== text) files.write(path, mended)
  }
}
