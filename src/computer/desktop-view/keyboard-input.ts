import { belongsToInputMethod } from '@/foundation/layout/input-method'
import type { DesktopInputMessage } from './desktop-input-socket'
import { keysymForKey } from './keysyms'

type KeyPress = Pick<
  KeyboardEvent,
  'key' | 'code' | 'keyCode' | 'isComposing' | 'preventDefault' | 'stopPropagation'
>

/**
 * Tells the remote screen what is typed: as keys where it knows them, so that shortcuts work, else
 * as text.
 */
export class KeyboardInput {
  /** What each held key was when it went down: with Shift let go first, "A" comes up as "a". */
  private readonly held = new Map<string, string>()

  constructor(private readonly send: (message: DesktopInputMessage) => void) {}

  down(event: KeyPress): void {
    event.stopPropagation()
    if (belongsToInputMethod(event)) return
    const { code, key } = event
    const keysym = keysymForKey(key)
    if (keysym) {
      this.held.set(code || keysym, keysym)
      this.send({ t: 'key', key: keysym, down: true })
    } else if ([...key].length === 1) {
      this.send({ t: 'text', text: key })
    } else return
    event.preventDefault()
  }

  up(event: KeyPress): void {
    event.stopPropagation()
    const keysym = keysymForKey(event.key)
    const name = event.code || keysym || ''
    const pressed = this.held.get(name) ?? (belongsToInputMethod(event) ? undefined : keysym)
    if (!pressed) return
    // While this key is held, some systems never tell when others come up.
    if (event.key === 'Meta') this.release()
    this.held.delete(name)
    this.send({ t: 'key', key: pressed, down: false })
    event.preventDefault()
  }

  text(text: string): void {
    if (text) this.send({ t: 'text', text })
  }

  /** Lets every held key go. */
  release(): void {
    for (const key of this.held.values()) this.send({ t: 'key', key, down: false })
    this.held.clear()
  }
}
