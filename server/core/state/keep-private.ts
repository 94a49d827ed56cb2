import { chmodSync, statSync } from 'node:fs'

/** Takes from all other users of the machine what rights they have to a file or folder. */
export function keepPrivate(path: string): void {
  const { mode } = statSync(path)
  if ((mode & 0o077) === 0) return
  try {
    chmodSync(path, mode & 0o700)
  } catch (error) {
    // Some disks know no rights.
    console.warn(`Other users of this machine may read ${path}: ${(error as Error).message}`)
  }
}
