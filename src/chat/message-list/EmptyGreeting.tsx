import { useState } from 'react'
import { useAccount } from '@/client/ClientProvider'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { useStore } from '@/foundation/state/store'
import { BrandMark } from '@/foundation/widgets/BrandMark'
import { Row } from '@/foundation/widgets/Row'
import type { ChatScreen } from '../screen/chat-screen'

const CHIPS = ['draft_note', 'brainstorm', 'search_vault'] as const

function partOfDay(hour: number) {
  if (hour < 5 || hour >= 18) return 'evening'
  return hour < 12 ? 'morning' : 'afternoon'
}

/** What a chat without messages begins with. */
export function EmptyGreeting({ screen }: { screen: ChatScreen }) {
  const { t } = useI18n()
  const { core, composer } = screen
  const username = useAccount((account) => account.user?.username ?? '')
  const { client, store } = core
  const prefersCloud = useStore(store, (state) => state.preferCloud)
  const isNewChat = useStore(store, (state) => state.selectedId === null)
  const [hour] = useState(() => new Date().getHours())

  return (
    <div className="m-greeting">
      <BrandMark className="m-greeting-mark" />
      <h2 className="m-greeting-title">
        {t(`mobile.greeting.${partOfDay(hour)}`, { name: username })}
      </h2>
      <p className="m-greeting-question">{t('chat.empty_greeting')}</p>
      <div className="m-greeting-chips">
        {CHIPS.map((chip) => (
          <button
            key={chip}
            type="button"
            className="m-greeting-chip"
            onClick={() => {
              composer.store.set({ draft: t(`mobile.chip.${chip}_prompt`) })
              composer.openEdit()
            }}
          >
            {t(`mobile.chip.${chip}`)}
          </button>
        ))}
      </div>
      {/* Where a chat runs is settled with it. */}
      {isNewChat && client.canUseCloudChat() && (
        <div className="m-card m-greeting-cloud">
          <Row
            title={t('mobile.cloud_chat_toggle')}
            detail={!prefersCloud && t('mobile.cloud_chat_local_hint')}
            checked={prefersCloud}
            onClick={() => {
              client.setPreferCloudChat(!prefersCloud)
              store.set({ preferCloud: !prefersCloud })
            }}
          />
        </div>
      )}
    </div>
  )
}
