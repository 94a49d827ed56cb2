import { expect, test } from 'vitest'
import { renderHook } from 'vitest-browser-react'
import { cropAvatarToJpeg } from './crop-avatar'
import { type Crop, fittingCrop, WHOLE_PICTURE } from './crop-geometry'
import { useChosenPicture } from './use-chosen-picture'

/** Chooses a file as the user does; null when it counts as no picture. */
async function choose(file: File): Promise<HTMLImageElement | null> {
  const { result, act } = await renderHook(() => useChosenPicture())
  await act(() => result.current.choose(file))
  return result.current.picture
}

/** The colours of the avatar in its four corners, row by row. */
async function coloursOf(picture: HTMLImageElement, crop: Crop = WHOLE_PICTURE): Promise<string> {
  const avatar = await createImageBitmap(await cropAvatarToJpeg(picture, crop))
  expect([avatar.width, avatar.height]).toEqual([128, 128])
  const context = new OffscreenCanvas(128, 128).getContext('2d')!
  context.drawImage(avatar, 0, 0)
  const colourAt = (x: number, y: number) => {
    const bits = [...context.getImageData(x, y, 1, 1).data.slice(0, 3)]
    const colour = bits.map((value) => (value > 150 ? 1 : 0)).join('')
    return { '100': 'red', '010': 'lime', '001': 'blue', '111': 'white' }[colour] ?? colour
  }
  return [colourAt(20, 20), colourAt(108, 20), colourAt(20, 108), colourAt(108, 108)].join(' ')
}

const svg = (size: string, drawing: string) =>
  new File([`<svg xmlns="http://www.w3.org/2000/svg" ${size}>${drawing}</svg>`], 'a.svg', {
    type: 'image/svg+xml',
  })

/** Red, green and blue stand side by side; the last third is see-through above its blue. */
const STRIPES = svg(
  'width="300" height="100"',
  `<rect width="100" height="100" fill="red"/><rect x="100" width="100" height="100" fill="lime"/>
  <rect x="200" y="50" width="100" height="50" fill="blue"/>`,
)

test.each([
  ['the middle', 0, 'lime lime lime lime'],
  ['the left end', 240, 'red red red red'],
  ['the right end', -240, 'white white blue blue'],
])('the avatar shows what the stage shows: %s', async (_, x, colours) => {
  const picture = await choose(STRIPES)
  const crop = fittingCrop({ width: 300, height: 100 }, { ...WHOLE_PICTURE, x })
  expect(await coloursOf(picture!, crop)).toBe(colours)
})

/** Its left half is red, its right half blue. */
async function photo(width: number, height: number, type: string) {
  const canvas = new OffscreenCanvas(width, height)
  const context = canvas.getContext('2d')!
  context.fillStyle = 'red'
  context.fillRect(0, 0, width, height)
  context.fillStyle = 'blue'
  context.fillRect(width / 2, 0, width, height)
  return new Uint8Array(await (await canvas.convertToBlob({ type })).arrayBuffer())
}

/** What a camera notes that was held upright: the picture has to be turned to the right. */
const TURNED = [
  ...[0xff, 0xe1, 0, 34, 0x45, 0x78, 0x69, 0x66, 0, 0, 0x4d, 0x4d, 0, 42, 0, 0, 0, 8, 0, 1],
  ...[0x01, 0x12, 0, 3, 0, 0, 0, 1, 0, 6, 0, 0, 0, 0, 0, 0],
]

/** One pixel, first red, then blue. */
const ANIMATED =
  'R0lGODlhAQABAPAAAP8AAAAA/yH/C05FVFNDQVBFMi4wAwEAAAAh+QQACgAAACwAAAAAAQABAAACAkQBACH5BAAKAAAALAAAAAABAAEAAAICTAEAOw=='

test('a photo is upright, however the camera was held', async () => {
  const plain = await photo(800, 600, 'image/jpeg')
  const turned = new File([plain.slice(0, 2), new Uint8Array(TURNED), plain.slice(2)], 'a.jpg')
  const picture = await choose(turned)
  expect([picture!.naturalWidth, picture!.naturalHeight]).toEqual([600, 800])
  expect(await coloursOf(picture!)).toBe('red red blue blue')
})

test.each<[string, () => Promise<File> | File, string | null]>([
  ['tiny', async () => new File([await photo(2, 2, 'image/png')], 'a.png'), 'red blue red blue'],
  [
    'animated',
    () => new File([Uint8Array.from(atob(ANIMATED), (letter) => letter.charCodeAt(0))], 'a.gif'),
    'red red red red',
  ],
  [
    'without a size',
    () => svg('viewBox="0 0 2 1"', '<rect width="2" height="1" fill="red"/>'),
    'red red red red',
  ],
  [
    'broken',
    async () => new File([(await photo(800, 600, 'image/png')).slice(0, 20)], 'a.png'),
    null,
  ],
  ['no picture at all', () => new File(['Dear diary'], 'a.png', { type: 'image/png' }), null],
  ['empty', () => new File([], 'a.png'), null],
])('a picture that is %s', async (_, file, colours) => {
  const picture = await choose(await file())
  expect(picture && (await coloursOf(picture))).toBe(colours)
})
