import { Network as NetworkPlugin } from '@capacitor/network'
import type { Network, NetworkState } from './network'
import { listen } from './plugin-events.device'

export const deviceNetwork: Network = {
  state: () => NetworkPlugin.getStatus(),
  onChange: (listener) =>
    listen<NetworkState>(
      (event) => NetworkPlugin.addListener('networkStatusChange', event),
      listener,
    ),
}
