import { useEffect } from 'react'
import type { UserRecord } from '@/client/account/auth-records'
import type { Store } from '@/foundation/state/store'
import { accountIdOfUser } from '@/vault/accounts/account-storage-layout'
import { type Draft, KeptWords } from './kept-words'

/** Of this run, by place and account. */
const known = new Map<string, KeptWords>()

function wordsOf(place: 'chat' | 'computer', user: UserRecord | null): KeptWords {
  const account = accountIdOfUser(user) ?? 'anonymous'
  const key = `${place} ${account}`
  const words = known.get(key) ?? new KeptWords(place, account)
  known.set(key, words)
  return words
}

/** What the user has begun to write outlives the screen and the app, until it is sent or cleared. */
export function useKeptDraft<Image>(
  store: Store<Draft<Image>>,
  place: 'chat' | 'computer',
  user: UserRecord | null,
): KeptWords {
  const words = wordsOf(place, user)
  useEffect(() => {
    words.follow(store)
    // The last chance: a phone ends what it has put away without a word.
    const keep = () => words.keepAtOnce()
    document.addEventListener('visibilitychange', keep)
    window.addEventListener('pagehide', keep)
    return () => {
      document.removeEventListener('visibilitychange', keep)
      window.removeEventListener('pagehide', keep)
    }
  }, [store, words])
  return words
}
