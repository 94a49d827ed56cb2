import type { Unsubscribe } from './app-lifecycle'

interface LocalNotification {
  id: number
  title: string
  body: string
  extra: Record<string, string>
}

/** Notifications that the device itself shows. A browser shows none and grants nothing. */
export interface Notifications {
  isAllowed(): Promise<boolean>
  askPermission(): Promise<boolean>
  show(notification: LocalNotification): Promise<void>
  onTap(listener: (extra: Record<string, unknown>) => void): Unsubscribe
}
