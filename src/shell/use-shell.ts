import { useCallback, useEffect, useState } from 'react'
import { useClient } from '@/client/ClientProvider'
import { runBackHandlers } from '@/foundation/layout/back-handlers'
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
import { backStep, START } from './navigation/navigation'
import { useBackButton } from './navigation/use-back-button'
import { useComputerSource } from './navigation/use-computer-source'
import { useEdgeSwipeBack } from './navigation/use-edge-swipe-back'
import { useNavigation } from './navigation/use-navigation'
import { SETTINGS_PARENT } from './settings/settings-screens'

const CONVERSATION_LEFT = {
  inConversation: false,
  showChatPanel: false,
  showSessions: false,
  chatOrbelId: null,
  orbelDetailsId: null,
}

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
  const shortcuts = useMiniprogShortcuts(account.auth)
  const keyboard = useKeyboardInset()
  const { hasSideRail, moduleBack, sideRailBack } = useSideRail()
  const showChats = useCallback(() => go({ module: 'chat' }), [go])
  const questions = useAskUserRequests(showChats)
  const shareFork = useShareFork({
    onArrived: showChats,
    async onForked(sessionId) {
      await account.reloadBootstrap()
      navigation.openConversation(sessionId)
    },
  })

  const isComputer = at.chatSource === 'computer'
  const inChat = isComputer ? computer.ui.inChat : at.inConversation
  const split = useSplitLayout() && !isComputer
  const splitSide = useSplitSide(split, at.inConversation)
  const canLeaveChat = at.module === 'chat' && inChat && !split

  const leaveChat = useCallback(() => {
    const { inConversation, ...layers } = CONVERSATION_LEFT
    if (isComputer) computer.back()
    go(isComputer ? layers : { inConversation, ...layers })
  }, [computer.back, go, isComputer])

  /** The list of chats appears at once below the finger, without the animation of a tap. */
  const [stackInstant, setStackInstant] = useState(false)
  const openFullSessionList = useCallback(() => {
    setStackInstant(true)
    go({ showSessions: false, showChatPanel: false, inConversation: false })
    requestAnimationFrame(() => requestAnimationFrame(() => setStackInstant(false)))
  }, [go])

  const step = backStep(at, { split, inComputerChat: computer.ui.inChat })
  const asksToExit = useBackButton(
    step && (() => (step === 'computer-back' ? computer.back() : go(step))),
  )

  useEdgeSwipeBack({
    isDrawerOpen: () => at.showSessions,
    closeDrawer: () => go({ showSessions: false }),
    goBack(area) {
      if (runBackHandlers() || area === 'viewer') return
      if (at.module !== 'chat') go({ module: 'chat' })
      else if (isComputer && computer.ui.inChat) computer.back()
      else if (at.inConversation && !split) openFullSessionList()
    },
  })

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
  })

  const settingsParent = at.module === 'settings' ? SETTINGS_PARENT[at.settingsScreen] : null
  const closeMiniprog =
    at.module === 'miniprog' && at.openMiniprog ? () => go({ openMiniprog: null }) : undefined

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
    stackInstant,
    openFullSessionList,
    asksToExit,
    canLeaveChat,
    leaveChat,
    closeMiniprog,
    settingsBack: settingsParent ? () => go({ settingsScreen: settingsParent }) : undefined,
    railBack: canLeaveChat ? leaveChat : (closeMiniprog ?? moduleBack[at.module]),
    hidesBottomBar: (at.module === 'chat' && inChat && !split) || keyboard.open,
  }
}

export type Shell = ReturnType<typeof useShell>
