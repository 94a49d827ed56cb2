import { useCallback, useEffect } from 'react'
import { useClient } from '@/client/ClientProvider'
import { notifyKeyboardFocus } from '@/foundation/layout/keyboard-focus'
import { useSplitLayout } from '@/foundation/layout/split-layout'
import { useAccountWatch } from './account/use-account-watch'
import { useSignOut } from './account/use-sign-out'
import { useMiniprogShortcuts } from './bars/use-miniprog-shortcuts'
import { useSideRail } from './bars/use-side-rail'
import { watchWebViewLife } from './diagnostics/web-view-life'
import { useAskUserRequests } from './dialogs/use-ask-user-requests'
import { useShareFork } from './dialogs/use-share-fork'
import { useAppLifecycle } from './entry/use-app-lifecycle'
import { useIncomingLinks } from './entry/use-incoming-links'
import { useKeyboardInset } from './layout/use-keyboard-inset'
import { useSplitSide } from './layout/use-split-side'
import { START } from './navigation/navigation'
import { useComputerSource } from './navigation/use-computer-source'
import { useNavigation } from './navigation/use-navigation'
import { useWaysBack } from './navigation/use-ways-back'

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
  const questions = useAskUserRequests(showChats)
  const shareFork = useShareFork({
    onArrived: showChats,
    onForked: navigation.openConversation,
  })

  const isComputer = at.chatSource === 'computer'
  const inChat = isComputer ? computer.ui.inChat : at.inConversation
  const split = useSplitLayout() && !isComputer
  const splitSide = useSplitSide(split, at.inConversation)
  const waysBack = useWaysBack(at, go, computer, split)
  const { leaveChat, closeMiniprog } = waysBack

  useEffect(() => watchWebViewLife(client), [client])
  useIncomingLinks(navigation.openMiniprogTarget)
  useAppLifecycle({ activeModule: at.module, chatSource: at.chatSource, inChat })

  // A field of a conversation that has closed can't say any more that it lost the focus.
  useEffect(() => {
    if (!at.inConversation && !computer.ui.inChat) notifyKeyboardFocus(false)
  }, [at.inConversation, computer.ui.inChat])

  useSignOut(account.auth.user !== null, () => {
    account.setExpired(false)
    // What the account leaves behind must not show to the next one.
    go(START)
    questions.forgetAll()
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
    questions,
    shareFork,
    split,
    splitSide,
    ...waysBack,
    railBack: leaveChat ?? closeMiniprog ?? moduleBack[at.module],
    hidesBottomBar: leaveChat !== undefined || keyboard.open,
  }
}

export type Shell = ReturnType<typeof useShell>
