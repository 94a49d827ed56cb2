import { expect, test } from 'vitest'
import { cropAvatarToJpeg } from '@/orbels/faces/avatar-editor/crop-avatar'
import { fittingCrop, WHOLE_PICTURE } from '@/orbels/faces/avatar-editor/crop-geometry'

/** Red, green and blue stand side by side; the last third is see-through above its blue. */
const STRIPES = `<svg xmlns="http://www.w3.org/2000/svg" width="300" height="100">
  <rect width="100" height="100" fill="red"/><rect x="100" width="100" height="100" fill="lime"/>
  <rect x="200" y="50" width="100" height="50" fill="blue"/></svg>`

async function load(url: string): Promise<HTMLImageElement> {
  const image = new Image()
  image.src = url
  await image.decode()
  return image
}

test.each([
  ['the middle', 0, 'lime lime'],
  ['the left end', 240, 'red red'],
  ['the right end', -240, 'white blue'],
])('the avatar shows what the stage shows: %s', async (_, x, colours) => {
  const picture = await load(`data:image/svg+xml,${encodeURIComponent(STRIPES)}`)
  const crop = fittingCrop({ width: 300, height: 100 }, { ...WHOLE_PICTURE, x })
  const avatar = await load(URL.createObjectURL(await cropAvatarToJpeg(picture, crop)))
  expect([avatar.naturalWidth, avatar.naturalHeight]).toEqual([128, 128])

  const context = new OffscreenCanvas(128, 128).getContext('2d')!
  context.drawImage(avatar, 0, 0)
  const colourAt = (y: number) => {
    const [red = 0, green = 0, blue = 0] = context.getImageData(64, y, 1, 1).data
    const isOn = [red, green, blue].map((value) => (value > 200 ? 1 : 0)).join('')
    return { '100': 'red', '010': 'lime', '001': 'blue', '111': 'white' }[isOn]
  }
  expect(`${colourAt(20)} ${colourAt(108)}`).toBe(colours)
})
