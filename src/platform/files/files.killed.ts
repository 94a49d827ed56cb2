import type { DataFiles } from './files'

const CHANGES = [
  'write',
  'append',
  'makeFolder',
  'removeFile',
  'removeFolder',
  'rename',
  'copy',
] as const

/**
 * The same files for an app that is killed after so many changes: from then on nothing it does
 * reaches them. For tests, which look at the files themselves afterwards.
 */
export function killAfter(changes: number, files: DataFiles): DataFiles {
  let left = changes
  const killed = { ...files }
  for (const name of CHANGES) {
    const change = files[name] as (...args: unknown[]) => Promise<void>
    const guarded = async (...args: unknown[]) => {
      if (left-- <= 0) throw new Error('The app was killed.')
      await change(...args)
    }
    Object.assign(killed, { [name]: guarded })
  }
  return killed
}
