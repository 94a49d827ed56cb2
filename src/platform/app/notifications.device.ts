import { type ActionPerformed, LocalNotifications } from '@capacitor/local-notifications'
import type { Notifications } from './notifications'
import { listen } from './plugin-events.device'

export const deviceNotifications: Notifications = {
  async isAllowed() {
    return (await LocalNotifications.checkPermissions()).display === 'granted'
  },

  async askPermission() {
    const { display } = await LocalNotifications.checkPermissions()
    if (display === 'granted' || display === 'denied') return display === 'granted'
    return (await LocalNotifications.requestPermissions()).display === 'granted'
  },

  async show(notification) {
    await LocalNotifications.schedule({ notifications: [notification] })
  },

  onTap: (listener) =>
    listen<ActionPerformed>(
      (event) => LocalNotifications.addListener('localNotificationActionPerformed', event),
      ({ notification }) => listener(notification.extra ?? {}),
    ),
}
