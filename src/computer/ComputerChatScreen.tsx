import { useEffect, useRef, useState } from 'react'
import type { CloudAuth } from '@/api/http/client-headers'
import type { AvatarState } from '@/api/media/avatar-state'
import { useAccount, useClient } from '@/client/ClientProvider'
import { useLatest } from '@/foundation/async/use-latest'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { useRetryOnline } from '@/foundation/network/network-return'
import { useStore } from '@/foundation/state/store'
import { getHost } from '@/platform/host'
import { useKeptDraft } from '@/talk/composer/use-kept-draft'
import { accountIdOfUser } from '@/vault/accounts/account-storage-layout'
import { CatalogPage } from './catalog/CatalogPage'
import { ComputerPickerPage } from './catalog/ComputerPickerPage'
import { LoadingPage } from './catalog/LoadingPage'
import { ComputerConversation } from './conversation/ComputerConversation'
import { type ComputerChat, createComputerChat } from './screen/computer-chat'
import { HarnessPasswordSheet } from './screen/HarnessPasswordSheet'
import { keepLeftOpen, readLeftOpen, whatIsOpen } from './screen/left-open'
import { type ComputerUiState, computerUiState } from './screen/ui-state'
import { keepReturnedEdit } from './sending/give-back'
import { keepOutbox } from './sending/kept-outbox'

interface ComputerChatScreenProps {
  auth: CloudAuth
  accountLabel: string
  accountAvatar: AvatarState | null
  /** The module with the chats is the one on screen. */
  active: boolean
  /** Each new value acts as Back inside the screen. */
  backSignal: number
  /** Connects to that computer; a new token repeats the request. */
  bindHostRequest: { deviceId: string; token: number } | null
  /** The screen has given up on the computer. */
  onAbandoned: () => void
  onSwitchLocal: () => void
  onUiState: (state: ComputerUiState) => void
}

/** The chats with the agent on the user's own computer. */
export function ComputerChatScreen(props: ComputerChatScreenProps) {
  const { auth, active, accountLabel, accountAvatar, backSignal, bindHostRequest } = props
  const { t } = useI18n()
  const client = useClient()
  const surroundings = useLatest({ auth, t, onAbandoned: props.onAbandoned })
  const [chat] = useState(() => createComputerChat(client, () => surroundings.current))

  useEffect(() => chat.follow(), [chat])
  const { webUrl, accessToken, deviceId } = auth
  useEffect(
    () => (active ? chat.connect({ webUrl, accessToken, deviceId }) : undefined),
    [chat, active, webUrl, accessToken, deviceId],
  )
  // Not only after the pause between two tries, which grows up to a minute.
  useRetryOnline(
    useStore(chat.core.store, (state) => state.isLinkLost),
    () => chat.core.harness.connectNow().catch(() => undefined),
  )
  useEffect(
    () =>
      getHost().app.onActiveChange((isActive) => {
        if (isActive) chat.core.harness.checkLine()
      }),
    [chat],
  )
  const user = useAccount((account) => account.user)
  useReturn(chat, accountLabel, accountIdOfUser(user))
  const words = useKeptDraft(chat.core.composer, 'computer', user)
  useEffect(() => keepReturnedEdit(chat.core, words), [chat, words])
  useUiReports(chat, props.onUiState)
  useChanges(backSignal, chat.leave)
  useChanges(bindHostRequest?.token, () => {
    if (bindHostRequest) void chat.bindHost(bindHostRequest.deviceId)
  })

  const page = useStore(chat.core.store, ({ view, openTitle, catalog }) =>
    view ? 'chat' : openTitle !== null ? 'loading' : catalog ? 'catalog' : 'hosts',
  )
  return (
    <>
      {page === 'hosts' && <ComputerPickerPage chat={chat} accountLabel={accountLabel} />}
      {page === 'loading' && <LoadingPage chat={chat} />}
      <CatalogPage chat={chat} isCovered={page !== 'catalog'} />
      {page === 'chat' && (
        <ComputerConversation
          chat={chat}
          accountLabel={accountLabel}
          accountAvatar={accountAvatar}
          onSwitchLocal={props.onSwitchLocal}
        />
      )}
      <HarnessPasswordSheet passwords={chat.passwords} />
    </>
  )
}

function useReturn(chat: ComputerChat, account: string, accountId: string | null): void {
  const client = useClient()
  const [left] = useState(readLeftOpen)
  useEffect(() => void keepOutbox(chat.core, accountId, chat.sending.queueAgain), [chat, accountId])
  useEffect(() => {
    const { core } = chat
    if (left?.account === account) void chat.resume(left)
    const keep = () => keepLeftOpen(whatIsOpen(core, account))
    keep()
    const stop = core.store.subscribe(keep)
    return () => {
      stop()
      const isSignedIn = Boolean(client.getAuthStateSync().accessToken)
      keepLeftOpen(isSignedIn ? { ...whatIsOpen(core, account), isOpen: false } : null)
    }
  }, [chat, client, left, account])
}

/** Tells the shell what changes, and nothing twice. */
function useUiReports(
  { core: { store } }: ComputerChat,
  onUiState: (state: ComputerUiState) => void,
) {
  const latest = useLatest(onUiState)
  useEffect(() => {
    let told = ''
    const report = () => {
      const state = computerUiState(store.get())
      const text = JSON.stringify(state)
      if (text !== told) latest.current(state)
      told = text
    }
    report()
    return store.subscribe(report)
  }, [store, latest])
}

/** Runs for each new value, not for the first. */
function useChanges(value: number | undefined, run: () => void): void {
  const latest = useLatest(run)
  const seen = useRef(value)
  useEffect(() => {
    if (value === seen.current) return
    seen.current = value
    latest.current()
  }, [value, latest])
}
