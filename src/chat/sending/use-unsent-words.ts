import { useEffect } from 'react'
import { tell } from '@/foundation/ask'
import { useLatest } from '@/foundation/async/use-latest'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import type { Composer } from '@/talk/composer/use-composer'
import type { ChatScreenCore } from '../state/chat-screen-core'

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
