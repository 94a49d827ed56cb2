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
