import type { Unsubscribe } from './app-lifecycle'

export type ConnectionType = 'wifi' | 'cellular' | 'none' | 'unknown'

export interface NetworkState {
  connected: boolean
  connectionType: ConnectionType
}

export interface Network {
  state(): Promise<NetworkState>
  onChange(listener: (state: NetworkState) => void): Unsubscribe
}
