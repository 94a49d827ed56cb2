import type { PluginListenerHandle } from '@capacitor/core'
import type { Unsubscribe } from './app-lifecycle'

/** Plugins register listeners later; whoever leaves before that hears nothing either. */
export function listen<Event>(
  register: (listener: (event: Event) => void) => Promise<PluginListenerHandle>,
  listener: (event: Event) => void,
): Unsubscribe {
  let active = true
  const registered = register((event) => {
    if (active) listener(event)
  })
  registered.catch((error) => console.warn('[Host] No events from a plugin:', error))
  return () => {
    active = false
    registered.then((handle) => handle.remove()).catch(() => undefined)
  }
}
