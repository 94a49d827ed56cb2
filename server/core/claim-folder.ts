import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { SettingsError } from '../settings'

/**
 * Keeps other servers from a state folder: each would overwrite what the other saved. Returns the
 * way to give it back; the claim of a server that crashed holds no longer than its process.
 */
export function claimFolder(folder: string): () => void {
  const claim = join(folder, 'server.pid')
  const owner = existsSync(claim) ? Number(readFileSync(claim, 'utf8')) : 0
  if (owner && owner !== process.pid && isRunning(owner)) {
    throw new SettingsError(
      `Another Orbel (process ${owner}) keeps its state in ${folder}. Stop it, or give this one a folder of its own: ORBEL_STATE=/tmp/orbel npm start`,
    )
  }
  writeFileSync(claim, String(process.pid))
  return () => rmSync(claim, { force: true })
}

function isRunning(pid: number): boolean {
  try {
    process.kill(pid, 0)
    return true
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'EPERM'
  }
}
