/**
 * Draws the state of a screen as one SVG text, and holds the sizes and places by which the
 * simulated screen judges clicks and scrolling. Drawing and judging share these constants, so what
 * is seen is also what answers. drawScreen depends on nothing but the state it is given, and it
 * puts the pointer last so that it lies on top of everything else.
 */
export const CANVAS = { width: 1280, height: 800 }

/**
 * With 40 entries and 8 in sight, scroll can go from 0 to 32, where the rows show entries 33 to
 * 40.
 */
export const LIST_ENTRIES = 40
export const SHOWN_ENTRIES = 8

/** The places on the screen that answer a click. */
const NOTE_WINDOW = { x: 60, y: 90, width: 620, height: 480 }
export const LIST_WINDOW = { x: 730, y: 90, width: 490, height: 340 }
export const BUTTON = { x: 730, y: 470, width: 220, height: 72 }

export interface Area {
  x: number
  y: number
  width: number
  height: number
}

export interface ScreenState {
  pointer: { x: number; y: number }
  text: string
  /** The first entry of the list in sight. */
  scroll: number
  clicks: number
  lastInput: string
  isUserInControl: boolean
}

const ENTITIES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;' }
/**
 * Typed text ends up in the markup, so these signs must not pass as they are. Quotes may, as the
 * content stands between tags and not in an attribute.
 */
const escaped = (text: string) => text.replace(/[&<>]/g, (sign) => ENTITIES[sign] ?? sign)

/**
 * Only content is escaped; style goes into the tag as it is and must be fixed text from the code.
 * xml:space keeps several blanks in a row, which would otherwise shrink to one.
 */
const text = (x: number, y: number, content: string, style = '') =>
  `<text x="${x}" y="${y}" xml:space="preserve" ${style}>${escaped(content)}</text>`

/**
 * The title bar takes the top 44 pixels and is rounded only at its upper corners, so that it meets
 * the white below in a straight line.
 */
function frame({ x, y, width, height }: Area, title: string): string {
  return `<rect x="${x}" y="${y}" width="${width}" height="${height}" rx="12" fill="#fff"/>
<path d="M${x} ${y + 44}v-32a12 12 0 0 1 12-12h${width - 24}a12 12 0 0 1 12 12v32z" fill="#e7e9ee"/>
${text(x + 20, y + 29, title, 'font-weight="600" fill="#4a4f5c"')}`
}

/**
 * y is the baseline of the first line, not its upper edge.
 */
const rows = (lines: string[], x: number, y: number) =>
  lines.map((line, index) => text(x, y + index * 34, line)).join('')

/** The whole screen as a drawing. */
export function drawScreen(state: ScreenState): string {
  const { pointer, scroll, clicks, lastInput, isUserInControl } = state
  const list = Array.from({ length: SHOWN_ENTRIES }, (_, index) => {
    const entry = scroll + index + 1
    // The price follows from the number, so an entry keeps it while the list scrolls: entry 1
    // costs 40 + 37 = 77, entry 3 costs 40 + 111 % 90 = 61.
    return entry <= LIST_ENTRIES ? `Hotel ${entry} · ${40 + ((entry * 37) % 90)} €` : ''
  })
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${CANVAS.width}" height="${CANVAS.height}" viewBox="0 0 ${CANVAS.width} ${CANVAS.height}" font-family="system-ui, 'Noto Sans CJK SC', sans-serif" font-size="20" fill="#22252d">
<rect width="100%" height="100%" fill="#35506b"/>
<path d="M0 620 300 430l210 150 250-210 520 330v100H0z" fill="#2b4259"/>
<rect width="100%" height="44" fill="#1c2a38"/>
${text(20, 29, 'Cloud computer', 'fill="#fff" font-weight="600"')}
${text(1020, 29, isUserInControl ? 'You are at the controls' : 'Your Orbel is working', 'fill="#b8c7d6" font-size="18"')}
${frame(NOTE_WINDOW, 'Trip notes')}
${rows(`${state.text}▏`.split('\n'), NOTE_WINDOW.x + 24, NOTE_WINDOW.y + 84)}
${frame(LIST_WINDOW, 'Places to stay')}
${rows(list, LIST_WINDOW.x + 24, LIST_WINDOW.y + 78)}
<rect x="${BUTTON.x}" y="${BUTTON.y}" width="${BUTTON.width}" height="${BUTTON.height}" rx="14" fill="#f3b562"/>
${text(BUTTON.x + 28, BUTTON.y + 44, `Booked: ${clicks}`, 'font-weight="600" font-size="24"')}
<rect y="${CANVAS.height - 44}" width="100%" height="44" fill="#1c2a38"/>
${text(20, CANVAS.height - 15, `Last input: ${lastInput}`, 'fill="#b8c7d6" font-size="18"')}
<path d="m${pointer.x} ${pointer.y} 0 26 7-6 5 12 5-2-5-12h9z" fill="#111" stroke="#fff" stroke-width="2"/>
</svg>`
}
