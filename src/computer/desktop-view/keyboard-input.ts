import { belongsToInputMethod } from '@/foundation/layout/input-method'
import type { DesktopInputMessage } from './desktop-input-socket'
import { keysymForKey } from './keysyms'

type KeyPress = Pick<
  KeyboardEvent,
  | 'key'
  | 'code'
  | 'keyCode'
  | 'isComposing'
  | 'ctrlKey'
  | 'altKey'
  | 'preventDefault'
  | 'stopPropagation'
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
    const isSign = [...key].length === 1
    // AltGr makes "@" in Germany. Windows tells of it as Control and Alt, which would make a shortcut of the
    // sign. That itself knows what is held.
    if (isSign && !event.ctrlKey) this.release('Control_L')
    if (isSign && !event.altKey) this.release('Alt_L')
    if (keysym) {
      this.held.set(code || keysym, keysym)
      this.send({ t: 'key', key: keysym, down: true })
    } else if (isSign) {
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

  /** Lets every held key go, or only this one. */
  release(keysym?: string): void {
    for (const [name, key] of this.held) {
      if (keysym && key !== keysym) continue
      this.held.delete(name)
      this.send({ t: 'key', key, down: false })
    }
  }
}
