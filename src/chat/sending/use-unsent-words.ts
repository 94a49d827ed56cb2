import { useEffect } from 'react'
import { alertUser } from '@/foundation/ask'
import { useLatest } from '@/foundation/async/use-latest'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import type { KeptWords } from '@/talk/composer/kept-words'
import type { Composer } from '@/talk/composer/use-composer'
import type { ChatScreenCore } from '../state/chat-screen-core'

/** Saves what the user sent when the app ended, or into a chat that was deleted on another device. */
export function useUnsentWords(
  { client }: ChatScreenCore,
  composer: Composer,
  keptWords: KeptWords,
): void {
  const { t } = useI18n()
  const latest = useLatest({ t, composer })
  useEffect(() => void keptWords.returnLeftOver(client.takeUnsent), [client, keptWords])
  useEffect(
    () =>
      client.onUnsentWords(({ chatTitle, text, images }) => {
        const { t, composer } = latest.current
        composer.store.set({ mode: 'edit' })
        keptWords.giveBack(text, images)
        void alertUser(t('chat.deleted_elsewhere', { title: chatTitle || t('chat.untitled') }))
      }),
    [client, keptWords, latest],
  )
}
