import { useCallback, useState } from 'react'
import { clearHarnessAccessKeys } from '@/computer/link/access-keys'
import type { ComputerUiState } from '@/computer/screen/ui-state'
import type { Go } from './navigation'

const NOT_CONNECTED: ComputerUiState = {
  inChat: false,
  title: '',
  hostName: null,
  connected: false,
  linkTone: 'offline',
  hosts: [],
  boundDeviceId: null,
  status: 'offline',
}

/** What the shell knows of the chats with the user's computer, and how it moves that screen. */
export function useComputerSource(go: Go) {
  const [ui, setUi] = useState(NOT_CONNECTED)
  const [backSignal, setBackSignal] = useState(0)
  const [bindHostRequest, setBindHostRequest] = useState<{
    deviceId: string
    token: number
  } | null>(null)

  const leaveChat = useCallback(() => setUi((before) => ({ ...before, inChat: false })), [])

  const switchToLocal = useCallback(() => {
    setUi(NOT_CONNECTED)
    go({ chatSource: 'local' })
  }, [go])

  return {
    ui,
    backSignal,
    bindHostRequest,
    onUiState: setUi,
    switchToLocal,

    /** Nothing that one account did may reach the computers of the next. */
    forget: useCallback(() => {
      setUi(NOT_CONNECTED)
      setBindHostRequest(null)
      clearHarnessAccessKeys()
    }, []),

    switchToComputer: useCallback(() => go({ chatSource: 'computer', orbelDetailsId: null }), [go]),

    back: useCallback(() => {
      setBackSignal((signal) => signal + 1)
      leaveChat()
    }, [leaveChat]),

    bindHost: useCallback(
      (deviceId: string) => {
        setBindHostRequest({ deviceId, token: Date.now() })
        leaveChat()
      },
      [leaveChat],
    ),
  }
}

export type ComputerSource = ReturnType<typeof useComputerSource>
