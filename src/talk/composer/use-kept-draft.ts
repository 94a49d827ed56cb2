import { useEffect } from 'react'
import type { UserRecord } from '@/client/account/auth-records'
import { readLocal, removeLocal, writeLocal } from '@/foundation/state/local-store'
import type { Store } from '@/foundation/state/store'
import { scanTextForSecrets } from '@/talk/paste-guard/secret-scan'
import { accountIdOfUser } from '@/vault/accounts/account-storage-layout'

/** A pause in which a fast writer presses no key. */
const PAUSE_MS = 300

interface Draft<Image> {
  draft: string
  images: Image[]
}

/** Of this run, by place and account; pictures are kept nowhere else. */
const drafts = new Map<string, Draft<unknown>>()

/**
 * What the user has begun to write outlives the screen and the app, until it is sent or cleared. Words
 * that look like a password or a key never reach the storage.
 */
export function useKeptDraft<Image>(
  store: Store<Draft<Image>>,
  place: 'chat' | 'computer',
  user: UserRecord | null,
): void {
  const key = `orbel.mobile.${place}.draft__${accountIdOfUser(user) ?? 'anonymous'}`
  useEffect(() => {
    const known = drafts.get(key) as Draft<Image> | undefined
    const { draft, images } = store.get()
    if (!draft && images.length === 0) {
      store.set(known ?? { draft: readLocal(key) ?? '', images: [] })
    }

    let timer: ReturnType<typeof setTimeout> | undefined
    let last = store.get()
    const write = () => {
      clearTimeout(timer)
      const text = store.get().draft
      if (text.trim() && scanTextForSecrets(text).length === 0) writeLocal(key, text)
      else removeLocal(key)
    }
    const stop = store.subscribe(() => {
      const now = store.get()
      if (now.draft === last.draft && now.images === last.images) return
      last = now
      drafts.set(key, { draft: now.draft, images: now.images })
      clearTimeout(timer)
      // What was sent must not come back, even if the app ends at once.
      if (now.draft) timer = setTimeout(write, PAUSE_MS)
      else write()
    })
    // The last chance: a phone ends what it has put away without a word.
    document.addEventListener('visibilitychange', write)
    window.addEventListener('pagehide', write)
    return () => {
      stop()
      write()
      document.removeEventListener('visibilitychange', write)
      window.removeEventListener('pagehide', write)
    }
  }, [key, store])
}
