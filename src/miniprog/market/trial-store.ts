const LONGEST_DATA = 5 * 1024 * 1024

type TrialFiles = Record<string, unknown>

const kept = new Map<string, TrialFiles>()
const keyOf = (pkg: string, version: string) => `${pkg}@${version}`

/** What a tried program has written, for as long as the app runs. */
export const MiniprogTrialStore = {
  load(pkg: string, version: string): { files: TrialFiles } | null {
    const files = kept.get(keyOf(pkg, version))
    return files ? { files } : null
  },

  /** False when it is too much; what was kept before stays. */
  save(pkg: string, version: string, files: TrialFiles): boolean {
    if (JSON.stringify(files).length > LONGEST_DATA) return false
    kept.set(keyOf(pkg, version), files)
    return true
  },

  clear(pkg: string, version: string): void {
    kept.delete(keyOf(pkg, version))
  },
}
