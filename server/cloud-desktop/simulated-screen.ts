/*
 * Plays a small desktop on which a user and an orbel take turns. input applies what the user sends
 * and marks the user as in control; work makes the orbel's next move, unless the user's last input
 * is less than 20 s old. Both change the one state that draw turns into a picture, then notify
 * changes so that viewers learn of it. release gives control back without the wait.
 */
import { Listeners } from '@/foundation/state/listeners'
import { asText, finiteNumber, type JsonObject } from '@/foundation/values/json-values'
import {
  type Area,
  BUTTON,
  CANVAS,
  drawScreen,
  LIST_ENTRIES,
  LIST_WINDOW,
  type ScreenState,
  SHOWN_ENTRIES,
} from './screen-drawing'

/** After the user's last input the orbel keeps its hands off for so long. */
const USER_REST_MS = 20_000
/**
 * The last line that fits the note window: its baseline lies 84 + 11 * 34 = 458 below the upper
 * edge of a window 480 high, and a 13th would lie at 492.
 */
const MAX_LINES = 12

/**
 * The right and lower edges no longer belong to the area: on a canvas 1280 wide, an x of 1280 is
 * already outside.
 */
const isIn = ({ x, y }: { x: number; y: number }, area: Area) =>
  x >= area.x && x < area.x + area.width && y >= area.y && y < area.y + area.height

const LINES = [
  'Checking the opening hours…',
  'The ferry at 8:40 has free seats.',
  '比较三家旅馆的价格。',
]

/** A small desktop: a note to type in, a list that scrolls, and a button that counts. */
export class SimulatedScreen {
  readonly changes = new Listeners()
  private readonly state: ScreenState = {
    pointer: { x: 640, y: 400 },
    text: 'Ferry to the island\n',
    scroll: 0,
    clicks: 0,
    lastInput: '—',
    isUserInControl: false,
  }
  /**
   * Keys and mouse buttons that are down share this set, keys by name and buttons by the text of
   * message.b.
   */
  private readonly held = new Set<string>()
  /**
   * Zero lies so far back that the orbel may work at once; release goes back to it for that
   * reason.
   */
  private lastInputAt = 0
  private steps = 0

  draw(): string {
    return drawScreen(this.state)
  }

  /** Returns why the input was refused, if it was. */
  input(message: JsonObject): string | null {
    const x = finiteNumber(message.x)
    const y = finiteNumber(message.y)
    // The pointer moves only if both numbers came, and stays where it was otherwise. This happens
    // before apply, so that clicks and scrolling are judged at the new place.
    if (x !== undefined && y !== undefined) {
      if (!isIn({ x, y }, { x: 0, y: 0, ...CANVAS })) return `(${x}, ${y}) is not on the screen`
      this.state.pointer = { x, y }
    }
    const told = this.apply(message)
    // An unknown input doesn't count as activity of the user, so it doesn't hold the orbel off.
    if (told === null) return `There is no input "${message.t}"`
    this.lastInputAt = Date.now()
    this.state.lastInput = told
    this.state.isUserInControl = true
    this.changes.notify()
    return null
  }

  /** Nobody holds anything any more. */
  release(): void {
    this.held.clear()
    this.state.isUserInControl = false
    this.lastInputAt = 0
    this.changes.notify()
  }

  /** What the orbel does now and then, while no user is at it. */
  work(): void {
    if (Date.now() - this.lastInputAt < USER_REST_MS) return
    this.state.isUserInControl = false
    const step = this.steps++
    // The path stays on the canvas, with x between 280 and 1000 and y between 180 and 580.
    this.state.pointer = {
      x: Math.round(640 + 360 * Math.cos(step / 3)),
      y: Math.round(380 + 200 * Math.sin(step / 2)),
    }
    // Each eighth step also types a line, taking the lines in turn: step 7 gives 7 >> 3 = 0, step
    // 15 gives 1, step 23 gives 2, and step 31 gives 3 % 3 = 0 again.
    if (step % 8 === 7) this.type(`${LINES[(step >> 3) % LINES.length]}\n`)
    this.changes.notify()
  }

  private apply(message: JsonObject): string | null {
    const { state } = this
    const { x, y } = state.pointer
    switch (message.t) {
      case 'move':
        return `move ${x}, ${y}`
      case 'down':
      case 'up': {
        const button = String(message.b)
        // An 'up' counts as a click only if the same button was down before. What matters is where
        // the pointer is when it is let go, not where it was pressed.
        if (message.t === 'down') this.held.add(button)
        else if (this.held.delete(button) && isIn(state.pointer, BUTTON)) state.clicks += 1
        return `${message.t} ${button} ${x}, ${y}`
      }
      case 'wheel': {
        const rows = finiteNumber(message.dy) ?? 0
        if (isIn(state.pointer, LIST_WINDOW)) {
          // dy counts entries, not pixels: from 30, a dy of 5 stops at 32.
          state.scroll = Math.max(0, Math.min(LIST_ENTRIES - SHOWN_ENTRIES, state.scroll + rows))
        }
        return `wheel ${message.dx}, ${rows}`
      }
      case 'key':
        return this.key(String(message.key), message.down === true)
      case 'text':
        this.type(asText(message.text) ?? '')
        return `text ${asText(message.text)}`
      default:
        return null
    }
  }

  /**
   * A name of one character writes itself, a name in KEYS writes its sign, and other names write
   * nothing. While Control or Super is held nothing is typed, as the key then belongs to a
   * shortcut, but BackSpace still erases.
   */
  private key(name: string, isDown: boolean): string {
    if (!isDown) this.held.delete(name)
    else {
      this.held.add(name)
      const isCommand = this.held.has('Control_L') || this.held.has('Super_L')
      // Spreading splits the text by code points, so a sign made of two UTF-16 units goes as a
      // whole.
      if (name === 'BackSpace') this.state.text = [...this.state.text].slice(0, -1).join('')
      else if (!isCommand) this.type(KEYS[name] ?? (name.length === 1 ? name : ''))
    }
    return `key ${name} ${isDown ? 'down' : 'up'}`
  }

  private type(text: string): void {
    // Lines beyond the twelfth push out the oldest; the empty line after a last line break counts
    // too.
    this.state.text = (this.state.text + text).split('\n').slice(-MAX_LINES).join('\n')
  }
}

/** Of the many named keys, those that write something here. */
const KEYS: Record<string, string> = {
  Return: '\n',
  space: ' ',
  period: '.',
  comma: ',',
  minus: '-',
  question: '?',
  exclam: '!',
  colon: ':',
  slash: '/',
  at: '@',
  apostrophe: "'",
}
