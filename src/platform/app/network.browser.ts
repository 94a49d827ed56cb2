import type { Network, NetworkState } from './network'

export const browserNetwork: Network = {
  state: async () => currentState(),

  onChange(listener) {
    const tell = () => listener(currentState())
    window.addEventListener('online', tell)
    window.addEventListener('offline', tell)
    return () => {
      window.removeEventListener('online', tell)
      window.removeEventListener('offline', tell)
    }
  },
}

function currentState(): NetworkState {
  const connected = navigator.onLine
  return { connected, connectionType: connected ? 'unknown' : 'none' }
}
