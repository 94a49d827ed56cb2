import { useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { useClient } from '@/client/ClientProvider'
import { useLatest } from '@/foundation/async/use-latest'
import { runBackHandlers } from '@/foundation/layout/back-handlers'
import { notifyKeyboardFocus } from '@/foundation/layout/keyboard-focus'
import type { MobileModuleId } from '@/foundation/layout/side-rail-back'
import { useSplitLayout } from '@/foundation/layout/split-layout'
import { IS_ANDROID } from '@/platform/platform-name'
import { watchWebViewLife } from './diagnostics/web-view-life'
import { useShareFork } from './dialogs/use-share-fork'
import { installEdgeSwipeBack } from './entry/edge-swipe'
import { useAndroidBack } from './entry/use-android-back'
import { useAppLifecycle } from './entry/use-app-lifecycle'
import { useIncomingLinks } from './entry/use-incoming-links'
import { useKeyboardInset } from './layout/use-keyboard-inset'
import { useSplitSide } from './layout/use-split-side'
import { useSideRailProbe } from './nav/use-side-rail-probe'
import { backStep } from './navigation'
import { SETTINGS_PARENT } from './settings/settings-screens'
import { useAccountWatch } from './use-account-watch'
import { useAskUserRequests } from './use-ask-user-requests'
import { useComputerSource } from './use-computer-source'
import { useMiniprogShortcuts } from './use-miniprog-shortcuts'
import { useNavigation } from './use-navigation'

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
  const hasSideRail = useSideRailProbe()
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
  const [moduleBack, setModuleBack] = useState<Partial<Record<MobileModuleId, () => void>>>({})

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

  const goBack = useCallback((): boolean => {
    const step = backStep(at, { split, inComputerChat: computer.ui.inChat })
    if (step === 'computer-back') computer.back()
    else if (step) go(step)
    return step !== null
  }, [at, computer.back, computer.ui.inChat, go, split])
  const asksToExit = useAndroidBack(goBack)

  const swipe = useLatest({
    isDrawerOpen: () => at.showSessions,
    closeDrawer: () => go({ showSessions: false }),
    goBack(area: 'page' | 'viewer') {
      if (runBackHandlers() || area === 'viewer') return
      if (at.module !== 'chat') go({ module: 'chat' })
      else if (isComputer && computer.ui.inChat) computer.back()
      else if (at.inConversation && !split) openFullSessionList()
    },
  })
  useEffect(() => {
    if (IS_ANDROID) return
    return installEdgeSwipeBack({
      isDrawerOpen: () => swipe.current.isDrawerOpen(),
      closeDrawer: () => swipe.current.closeDrawer(),
      goBack: (area) => swipe.current.goBack(area),
    })
  }, [swipe])

  useEffect(() => watchWebViewLife(client), [client])
  useIncomingLinks(navigation.openMiniprogTarget)
  useAppLifecycle({ activeModule: at.module, chatSource: at.chatSource, inChat })

  // A field of a conversation that has closed can't say any more that it lost the focus.
  useEffect(() => {
    if (!at.inConversation && !computer.ui.inChat) notifyKeyboardFocus(false)
  }, [at.inConversation, computer.ui.inChat])

  // Only once the account is gone: cleared before, the screens would show their beginnings meanwhile.
  // What came before a sign-in, such as the tap on a reminder, waits for it.
  const isSignedIn = account.auth.user !== null
  const wasSignedIn = useRef(isSignedIn)
  const { setExpired } = account
  const { forgetAccount } = navigation
  const { forgetAll: forgetQuestions } = questions
  useEffect(() => {
    const hasSignedOut = wasSignedIn.current && !isSignedIn
    wasSignedIn.current = isSignedIn
    if (!hasSignedOut) return
    setExpired(false)
    forgetAccount()
    forgetQuestions()
  }, [forgetAccount, forgetQuestions, isSignedIn, setExpired])

  const settingsParent = at.module === 'settings' ? SETTINGS_PARENT[at.settingsScreen] : null
  const closeMiniprog =
    at.module === 'miniprog' && at.openMiniprog ? () => go({ openMiniprog: null }) : undefined

  const sideRailBack = useMemo(
    () => ({
      enabled: hasSideRail,
      setBack: (module: MobileModuleId, handler: (() => void) | null) =>
        setModuleBack((before) => ({ ...before, [module]: handler ?? undefined })),
    }),
    [hasSideRail],
  )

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
