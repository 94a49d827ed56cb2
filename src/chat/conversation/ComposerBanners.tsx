import { memo, type ReactNode } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { useStore } from '@/foundation/state/store'
import { Banner } from '@/foundation/widgets/Banner'
import { Spinner } from '@/foundation/widgets/Spinner'
import type { ChatScreen } from '../screen/chat-screen'
import type { ChatScreenCore } from '../state/chat-screen-core'
import { openTurn } from '../state/chat-screen-state'
import { continuableReply } from '../turns/use-reply-control'

/** What the user should know or may do before writing on. */
export const ComposerBanners = memo(({ screen }: { screen: ChatScreen }) => (
  <>
    <CloudSuggestion core={screen.core} />
    <CloudInterrupt core={screen.core} />
    <TurnBanner screen={screen} />
  </>
))

function preferCloud({ client, store }: ChatScreenCore): void {
  client.setPreferCloudChat(true)
  store.set({ preferCloud: true })
}

function CloudSuggestion({ core }: { core: ChatScreenCore }) {
  const { t } = useI18n()
  const { client, store } = core
  const isSuggested = useStore(store, (state) => state.suggestsCloud)
  if (!isSuggested || !client.canUseCloudChat()) return null

  const dismiss = () => {
    client.dismissCloudChatSuggestion()
    store.set({ suggestsCloud: false })
  }
  return (
    <div role="dialog" aria-label={t('mobile.cloud_suggest.title')} className="m-cloud-suggestion">
      <p>{t('mobile.cloud_suggest.body')}</p>
      <button type="button" className="m-button is-small is-quiet" onClick={dismiss}>
        {t('mobile.cloud_suggest.later')}
      </button>
      <button
        type="button"
        className="m-button is-small is-primary"
        onClick={() => {
          preferCloud(core)
          dismiss()
        }}
      >
        {t('mobile.cloud_suggest.accept')}
      </button>
    </div>
  )
}

function CloudInterrupt({ core }: { core: ChatScreenCore }) {
  const { t } = useI18n()
  const { client, store } = core
  const cutOffId = useStore(store, ({ selectedId }) =>
    selectedId && client.shouldShowCloudInterruptBanner(selectedId) ? selectedId : null,
  )
  if (!cutOffId) return null

  const acknowledge = async () => {
    client.dismissCloudInterruptBanner(cutOffId)
    preferCloud(core)
    const chat = await client.getSession(cutOffId).catch(() => null)
    if (chat) core.takeOver(chat)
  }
  return (
    <Banner
      action={<BannerButton onClick={acknowledge}>{t('mobile.cloud_interrupt.ok')}</BannerButton>}
    >
      {t('mobile.cloud_interrupt.body')}
    </Banner>
  )
}

/** How it stands with the reply that is waited for or was cut off. */
function TurnBanner({ screen }: { screen: ChatScreen }) {
  const { t } = useI18n()
  const { core, reply } = screen
  const phase = useStore(core.store, (state) => openTurn(state)?.phase)
  const canContinue = useStore(core.store, (state) => continuableReply(state) !== undefined)

  return (
    <>
      {phase === 'waiting' && <Waiting>{t('chat.pending.waiting_turn_slot')}</Waiting>}
      {phase === 'continuing' && <Waiting>{t('chat.continue_starting')}</Waiting>}
      {canContinue && (
        <Banner
          action={<BannerButton onClick={reply.continueReply}>{t('chat.continue')}</BannerButton>}
        >
          {t('chat.continue_hint')}
        </Banner>
      )}
    </>
  )
}

const Waiting = ({ children }: { children: ReactNode }) => (
  <p role="status" className="m-composer-waiting">
    <Spinner />
    {children}
  </p>
)

const BannerButton = ({
  onClick,
  children,
}: {
  onClick: () => Promise<void>
  children: ReactNode
}) => (
  <button type="button" className="m-button is-small is-quiet" onClick={() => void onClick()}>
    {children}
  </button>
)
