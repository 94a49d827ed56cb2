import { useCallback, useEffect, useRef, useState } from 'react'
import type { AuthState } from '@/client/account/auth-records'
import { useClient } from '@/client/ClientProvider'
import { useLatest } from '@/foundation/async/use-latest'
import { notifyKeyboardFocus } from '@/foundation/layout/keyboard-focus'
import { type SplitSide, useSplitLayout } from '@/foundation/layout/split-layout'
import { readLocal, writeLocal } from '@/foundation/state/local-store'
import { oneOf } from '@/foundation/values/json-values'
import { useMiniprogShortcuts } from './bars/use-miniprog-shortcuts'
import { useSideRail } from './bars/use-side-rail'
import { watchWebViewLife } from './diagnostics/web-view-life'
import { useNewQuestions } from './dialogs/use-new-questions'
import { useShareFork } from './dialogs/use-share-fork'
import { useAppLifecycle } from './entry/use-app-lifecycle'
import { useIncomingLinks } from './entry/use-incoming-links'
import { START } from './navigation/navigation'
import { useComputerSource } from './navigation/use-computer-source'
import { useNavigation } from './navigation/use-navigation'
import { useWaysBack } from './navigation/use-ways-back'
import { useKeyboardInset } from './panes/use-keyboard-inset'

/**
 * All that the shell follows and can do, signed in or not: a link that arrives on the sign-in page
 * must still be there afterwards.
 */
export function useShell() {
  const client = useClient()
  const account = useAccountWatch()
  const navigation = useNavigation()
  const { at, go } = navigation
  const computer = useComputerSource(go)
  const shortcuts = useMiniprogShortcuts(account.auth.user)
  const keyboard = useKeyboardInset()
  const { hasSideRail, moduleBack, sideRailBack } = useSideRail()
  const showChats = useCallback(() => go({ module: 'chat' }), [go])
  useNewQuestions(showChats)
  const shareFork = useShareFork({
    onArrived: showChats,
    onForked: navigation.openConversation,
  })

  const isComputer = at.chatSource === 'computer'
  const inChat = isComputer ? computer.ui.inChat : at.inChat
  const split = useSplitLayout() && !isComputer
  const splitSide = useSplitSide(split, at.inChat)
  const waysBack = useWaysBack(at, go, computer, split)
  const { leaveChat, closeMiniprog } = waysBack

  useEffect(() => watchWebViewLife(client), [client])
  useIncomingLinks(navigation.openMiniprogTarget)
  useAppLifecycle({ activeModule: at.module, chatSource: at.chatSource, inChat })

  // A field of a conversation that has closed can't say any more that it lost the focus.
  useEffect(() => {
    if (!at.inChat && !computer.ui.inChat) notifyKeyboardFocus(false)
  }, [at.inChat, computer.ui.inChat])

  useSignOut(account.auth.user !== null, () => {
    account.setExpired(false)
    // What the account leaves behind must not show to the next one.
    go(START)
    computer.forget()
  })

  return {
    account,
    navigation,
    computer,
    shortcuts,
    keyboard,
    hasSideRail,
    sideRailBack,
    shareFork,
    split,
    splitSide,
    ...waysBack,
    railBack: leaveChat ?? closeMiniprog ?? moduleBack[at.module],
    hidesBottomBar: leaveChat !== undefined || keyboard.open,
  }
}

export type Shell = ReturnType<typeof useShell>

const hasLostItsToken = (auth: AuthState) => auth.user !== null && !auth.accessToken

/** The signed-in account, and whether the server has stopped accepting the sign-in. */
function useAccountWatch() {
  const client = useClient()
  const [auth, setAuth] = useState(() => client.getAuthStateSync())
  const [expired, setExpired] = useState(() => hasLostItsToken(auth))

  useEffect(() => {
    const stopAuth = client.onAuthStateChanged((state) => {
      setAuth(state)
      if (hasLostItsToken(state)) setExpired(true)
    })
    const stopFailures = client.onAuthFailure(() => {
      // A request that was under way at the sign-out is nobody's any more.
      if (client.getAuthStateSync().user) setExpired(true)
    })
    setAuth(client.getAuthStateSync())
    void client.refreshUserData()
    return () => {
      stopAuth()
      stopFailures()
    }
  }, [client])

  return { auth, expired, setExpired }
}

/**
 * Runs the clean-up once the account is gone: done before, the screens would show their beginnings
 * meanwhile. What came before a sign-in, such as the tap on a reminder, waits for it.
 */
function useSignOut(isSignedIn: boolean, cleanUp: () => void): void {
  const latestCleanUp = useLatest(cleanUp)
  const wasSignedIn = useRef(isSignedIn)
  useEffect(() => {
    if (wasSignedIn.current && !isSignedIn) latestCleanUp.current()
    wasSignedIn.current = isSignedIn
  }, [isSignedIn, latestCleanUp])
}

const SPLIT_SIDE_KEY = 'orbel.mobile.chat.splitSide'
const SIDES = ['left', 'right', 'none'] as const satisfies SplitSide[]

/** What stands beside the conversation, remembered on the device. */
function useSplitSide(split: boolean, inChat: boolean) {
  const [stored, setStored] = useState<SplitSide>(
    () => oneOf(readLocal(SPLIT_SIDE_KEY), SIDES) ?? 'left',
  )

  useEffect(() => void writeLocal(SPLIT_SIDE_KEY, stored), [stored])
  useEffect(() => {
    if (split) setStored((side) => (side === 'none' ? 'left' : side))
  }, [split])

  // The panel belongs to a conversation; without one the list is more use.
  const side = stored === 'right' && !inChat ? 'left' : stored
  return { side, setSide: setStored }
}
