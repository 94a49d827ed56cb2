import { execFileSync } from 'node:child_process'
import { readFileSync } from 'node:fs'
import { SettingsError } from '../../settings'
import type { Rows } from './rows'

const CLAIM = 'owner'

interface Owner {
  pid: number
  /** Numbers of processes come again; together with this they don't. */
  startedAt: string
}

/**
 * Keeps other servers from a state folder: each would overwrite what the other saved. Returns the
 * way to give it back; the claim of a server that crashed holds no longer than its process.
 */
export function claimFolder(folder: string, rows: Rows): () => void {
  const self: Owner = { pid: process.pid, startedAt: startOf(process.pid) }
  // Of several servers that start at once, one after another looks.
  rows.atomically(() => {
    const owner = rows.get<Owner>(CLAIM)
    if (owner && owner.pid !== self.pid && startOf(owner.pid) === owner.startedAt) {
      throw new SettingsError(
        `Another Orbel (process ${owner.pid}) keeps its state in ${folder}. Stop it, or give this one a folder of its own: ORBEL_STATE=/tmp/orbel npm start`,
      )
    }
    rows.put(CLAIM, self)
  })
  return () => rows.remove(CLAIM)
}

/** When a process began, as this system writes it; another text when there is none of this number. */
function startOf(pid: number): string {
  try {
    const afterName = readFileSync(`/proc/${pid}/stat`, 'utf8').replace(/^.*\) /s, '')
    return afterName.split(' ')[19] ?? ''
  } catch {}
  try {
    return execFileSync('ps', ['-p', String(pid), '-o', 'lstart='], { encoding: 'utf8' }).trim()
  } catch {
    return 'gone'
  }
}
