import { useEffect } from 'react'
import type { UserRecord } from '@/client/account/auth-records'
import { tell } from '@/foundation/ask'
import { useLatest } from '@/foundation/async/use-latest'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { readLocal, removeLocal, writeLocal } from '@/foundation/state/local-store'
import type { ComposerStore } from '@/talk/composer/composer-state'
import type { Composer } from '@/talk/composer/use-composer'
import { scanTextForSecrets } from '@/talk/paste-guard/secret-scan'
import { accountIdOfUser } from '@/vault/accounts/account-storage-layout'
import type { ChatScreenCore } from '../state/chat-screen-core'

const DRAFT_KEY = 'orbel.mobile.chat.draft'
/** A pause in which a fast writer presses no key. */
const PAUSE_MS = 300

type Draft = Pick<ReturnType<ComposerStore['get']>, 'draft' | 'images'>

/** Of this run, by account; pictures are kept nowhere else. */
const drafts = new Map<string, Draft>()

/**
 * What the user has begun to write outlives the screen and the app, until it is sent or cleared. Words
 * that look like a password or a key never reach the storage.
 */
export function useKeptDraft(store: ComposerStore, user: UserRecord | null): void {
  const key = `${DRAFT_KEY}__${accountIdOfUser(user) ?? 'anonymous'}`
  useEffect(() => {
    const kept = drafts.get(key) ?? { draft: readLocal(key) ?? '', images: [] }
    const { draft, images } = store.get()
    if (!draft && images.length === 0) store.set(kept)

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

/** Saves what the user wrote in a chat that was deleted on another device. */
export function useUnsentWords({ client }: ChatScreenCore, composer: Composer): void {
  const { t } = useI18n()
  const latest = useLatest({ t, composer })
  useEffect(
    () =>
      client.onUnsentWords(({ chatTitle, text, images }) => {
        const { t, composer } = latest.current
        composer.putBack(text, images)
        void tell(t('chat.deleted_elsewhere', { title: chatTitle || t('chat.untitled') }))
      }),
    [client, latest],
  )
}
