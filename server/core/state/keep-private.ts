import { chmodSync, statSync } from 'node:fs'

/** A disk that knows no rights refuses it for every file. */
let isTold = false

/** Takes from all other users of the machine what rights they have to a file or folder. */
export function keepPrivate(path: string): void {
  const { mode } = statSync(path)
  if ((mode & 0o077) === 0) return
  try {
    chmodSync(path, mode & 0o700)
  } catch (error) {
    if (isTold) return
    isTold = true
    console.warn(`Other users of this machine may read ${path}: ${(error as Error).message}`)
  }
}
