/*
 * Draws a program's icon on a canvas: a rounded square with a colour gradient and one letter on
 * top. The hue is computed from the package alone, so a new name may change the letter but not the
 * colour.
 */
import { lettersOf } from '@/foundation/values/letters'

const SIDE = 192
const CORNER = 42

/** The same package always has the same colour. */
export function programHue(pkg: string): number {
  let hash = 0
  for (let index = 0; index < pkg.length; index++) {
    // Kept to 32 bits at each step. For 'a1': 97, then 97 * 31 + 49 = 3056, which gives the hue
    // 3056 % 360 = 176.
    hash = (Math.imul(hash, 31) + pkg.charCodeAt(index)) | 0
  }
  return Math.abs(hash) % 360
}

function roundedSquare(): Path2D {
  const far = SIDE - CORNER
  return new Path2D(
    `M${CORNER},0 L${far},0 Q${SIDE},0 ${SIDE},${CORNER} L${SIDE},${far} Q${SIDE},${SIDE} ${far},${SIDE} ` +
      `L${CORNER},${SIDE} Q0,${SIDE} 0,${far} L0,${CORNER} Q0,0 ${CORNER},0 Z`,
  )
}

/** A home-screen icon as PNG in base64: the first letter on a colour of its own. */
export function renderShortcutIcon(name: string, pkg: string): string {
  const canvas = document.createElement('canvas')
  canvas.width = SIDE
  canvas.height = SIDE
  const context = canvas.getContext('2d')
  // Without a 2D context the result is an empty string, not an error.
  if (!context) return ''

  const hue = programHue(pkg)
  const fill = context.createLinearGradient(0, 0, SIDE, SIDE)
  fill.addColorStop(0, `hsl(${hue}, 52%, 28%)`)
  // The remainder keeps the second hue on the circle: 350 + 24 becomes 14.
  fill.addColorStop(1, `hsl(${(hue + 24) % 360}, 45%, 18%)`)
  context.fillStyle = fill
  context.fill(roundedSquare())

  // 'O' stands in when the text yields no letter.
  const [letter = 'O'] = lettersOf((name || pkg).trim())
  context.fillStyle = '#F5F7FA'
  context.font = '700 92px system-ui, sans-serif'
  context.textAlign = 'center'
  context.textBaseline = 'middle'
  context.fillText(letter.toUpperCase(), SIDE / 2, 100)
  // Cuts off the data URL's prefix up to the comma, leaving the bare base64.
  return canvas.toDataURL('image/png').replace(/^data:[^,]*,/, '')
}
