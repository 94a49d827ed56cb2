import { useCallback, useState } from 'react'
import type { ComputerUiState } from '@/computer/ComputerChatScreen'
import type { Go } from './navigation'

const NOT_CONNECTED: ComputerUiState = {
  inChat: false,
  hostName: null,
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

  const onUiState = useCallback(
    (state: ComputerUiState) =>
      setUi((before) => ({
        ...before,
        ...Object.fromEntries(Object.entries(state).filter(([, value]) => value !== undefined)),
      })),
    [],
  )
  const leaveChat = useCallback(() => setUi((before) => ({ ...before, inChat: false })), [])

  const switchToLocal = useCallback(() => {
    setUi(NOT_CONNECTED)
    go({ chatSource: 'local' })
  }, [go])

  return {
    ui,
    backSignal,
    bindHostRequest,
    onUiState,
    switchToLocal,

    switchToComputer: useCallback(
      () => go({ chatSource: 'computer', chatOrbelId: null, orbelDetailsId: null }),
      [go],
    ),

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
