import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'

/** Each folder of src/ uses only those that stand before it. */
const ORDER = [
  'platform',
  'foundation',
  'api',
  'vault',
  'engine',
  'client',
  'orbels',
  'talk',
  'notes',
  'computer',
  'miniprog',
  'chat',
  'shell',
]

/** Every import that points the wrong way, or leaves its folder without saying so with "@/". */
export function wrongImports() {
  const wrong = []
  for (const path of readdirSync('src', { recursive: true })) {
    const [folder, ...rest] = path.split('/')
    if (rest.length === 0 || !/\.tsx?$/.test(path)) continue
    const rank = ORDER.indexOf(folder)
    const lines = readFileSync(join('src', path), 'utf8').split('\n')
    for (const [index, line] of lines.entries()) {
      const source = /(?:\bfrom |^import |\bimport\()'([^']+)'/.exec(line)?.[1]
      if (!source) continue
      const target = /^@\/([^/]+)\//.exec(source)?.[1]
      const place = `src/${path}(${index + 1},1): `
      if (rank < 0) wrong.push(`${place}${folder}/ has no place in scripts/folder-order.mjs`)
      else if (target && ORDER.indexOf(target) > rank)
        wrong.push(`${place}${folder}/ stands before ${target}/ and may not import it`)
      else if (source.startsWith('../../'))
        wrong.push(`${place}write "@/…" for what lies further away than the next room`)
    }
  }
  return wrong
}
