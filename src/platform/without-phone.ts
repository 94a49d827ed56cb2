import type { Host } from './host'

/** The abilities that only a phone has, for hosts without them. */
export const withoutPhone: Pick<
  Host,
  'statusBar' | 'notifications' | 'shortcuts' | 'http' | 'transfer'
> = {
  statusBar: {
    setStyle: async () => undefined,
    overlayWithBackground: async () => undefined,
  },
  notifications: {
    isAllowed: async () => false,
    askPermission: async () => false,
    show: async () => undefined,
    plan: async () => undefined,
    onTap: () => () => undefined,
  },
  shortcuts: {
    takePendingTarget: async () => null,
    onLaunch: () => () => undefined,
    sync: async () => undefined,
    pin: async () => ({ supported: false, requested: false }),
  },
  http: null,
  transfer: null,
}
