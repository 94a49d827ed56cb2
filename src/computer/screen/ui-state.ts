import type { HarnessHost, LinkStatus } from '../link/harness-records'
import type { ComputerState } from './computer-core'

/** How well the link to the computer holds. */
export type LinkTone = 'online' | 'warn' | 'offline'

/** What the screen tells the shell of itself. */
export interface ComputerUiState {
  /** A session is on screen, or on its way there. */
  inChat: boolean
  title: string
  hostName: string | null
  connected: boolean
  linkTone: LinkTone
  hosts: HarnessHost[]
  boundDeviceId: string | null
  status: LinkStatus
}

export function computerUiState(state: ComputerState): ComputerUiState {
  const { catalog, hosts, view, openTitle, linkStatus, isComputerOffline, errorText } = state
  const boundDeviceId = catalog?.hostDeviceId ?? null
  const hostName = hosts.find(({ deviceId }) => deviceId === boundDeviceId)?.deviceName ?? null
  const connected = catalog !== null && linkStatus === 'online' && !isComputerOffline
  return {
    inChat: view !== null || openTitle !== null,
    title: view?.session.title || (openTitle ?? ''),
    hostName,
    connected,
    linkTone: connected ? 'online' : errorText || isComputerOffline ? 'warn' : 'offline',
    hosts,
    boundDeviceId,
    status: linkStatus,
  }
}
