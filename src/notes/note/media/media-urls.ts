import { isWithinVaultPath } from '@/vault/files/vault-paths'

type Locate = (path: string) => Promise<string>

/**
 * Where the web view loads the pictures and films of the open note from: one URL for each file. In
 * a browser each keeps its file in memory until it is revoked.
 */
export class MediaUrls {
  private readonly urls = new Map<string, Promise<string>>()
  private outdated: Promise<string>[] = []

  constructor(private readonly locate: Locate) {}

  get(path: string): Promise<string> {
    const known = this.urls.get(path)
    if (known) return known
    const url = this.locate(path)
    this.urls.set(path, url)
    // A file that isn't there yet may come with the next sync.
    url.catch(() => {
      if (this.urls.get(path) === url) this.urls.delete(path)
    })
    return url
  }

  /** The file, or all in the folder, changed. Says whether the note has asked for any of it. */
  forget(path: string): boolean {
    const changed = [...this.urls].filter(([known]) => isWithinVaultPath(known, path))
    for (const [known, url] of changed) {
      this.urls.delete(known)
      // It is on screen until the new one is there.
      this.outdated.push(url)
    }
    return changed.length > 0
  }

  release(): void {
    for (const url of [...this.urls.values(), ...this.outdated]) {
      url.then(revokeMediaUrl, () => undefined)
    }
    this.urls.clear()
    this.outdated = []
  }
}

/** In a browser the URL of a file holds it in memory. */
export function revokeMediaUrl(url: string): void {
  if (url.startsWith('blob:')) URL.revokeObjectURL(url)
}
