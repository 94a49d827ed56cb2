import { expect, test } from 'vitest'
import { imageToJpeg, readImageAttachment } from './image-attachments'

interface Drawing {
  width: number
  height: number
  type?: string
  name?: string
  /** Nothing is drawn without it. */
  colour?: string
}

async function photo({ width, height, type = 'image/png', name = 'a.png', colour }: Drawing) {
  const canvas = new OffscreenCanvas(width, height)
  const context = canvas.getContext('2d')!
  if (colour) {
    context.fillStyle = colour
    context.fillRect(0, 0, width, height / 2)
  }
  return new File([await canvas.convertToBlob({ type, quality: 1 })], name, { type })
}

async function pixels(image: { mimeType: string; base64: string } | null) {
  const jpeg = await (await fetch(`data:${image?.mimeType};base64,${image?.base64}`)).blob()
  const bitmap = await createImageBitmap(jpeg)
  const { width, height } = bitmap
  const context = new OffscreenCanvas(width, height).getContext('2d')!
  context.drawImage(bitmap, 0, 0)
  const at = (x: number, y: number) => [...context.getImageData(x, y, 1, 1).data.slice(0, 3)]
  return { type: jpeg.type, size: [width, height], at }
}

test.each<[from: [number, number], to: [number, number]]>([
  [
    [1568, 10],
    [1568, 10],
  ],
  [
    [3136, 10],
    [1568, 5],
  ],
  [
    [5000, 1],
    [1568, 1],
  ],
  [
    [20, 3136],
    [10, 1568],
  ],
])('a picture of %j goes out as %j', async ([width, height], size) => {
  const image = await readImageAttachment(await photo({ width, height }))
  expect(await pixels(image)).toMatchObject({ type: 'image/jpeg', size })
})

test('what is transparent becomes white, not black', async () => {
  const image = await imageToJpeg(await photo({ width: 20, height: 20 }))
  expect((await pixels(image)).at(10, 10)).toEqual([255, 255, 255])
})

/** The mark with which a phone says that it was held upright. */
const TURNED_BY_90 = [
  0xff, 0xe1, 0, 34, 69, 120, 105, 102, 0, 0, 77, 77, 0, 42, 0, 0, 0, 8, 0, 1, 1, 18, 0, 3, 0, 0, 0,
  1, 0, 6, 0, 0, 0, 0, 0, 0,
]

test('a photo taken upright stays upright', async () => {
  const flat = await photo({ width: 80, height: 40, type: 'image/jpeg', colour: 'red' })
  const bytes = new Uint8Array(await flat.arrayBuffer())
  const parts = [bytes.slice(0, 2), new Uint8Array(TURNED_BY_90), bytes.slice(2)]
  const image = await readImageAttachment(new File(parts, 'IMG_1.JPG', { type: 'image/jpeg' }))
  const { size, at } = await pixels(image)
  expect(size).toEqual([40, 80])
  // What was at the top now stands at the right.
  expect(at(35, 40)[0]).toBeGreaterThan(200)
  expect(at(5, 40)[0]).toBeLessThan(50)
})

test.each([
  ['holiday.png', 'holiday.jpg'],
  ['my.trip.jpeg', 'my.trip.jpg'],
  ['.png', 'image.jpg'],
])('%s is sent as %s', async (name, fileName) => {
  expect(await readImageAttachment(await photo({ width: 1, height: 1, name }))).toMatchObject({
    fileName,
  })
})

test('a photo that only the model can read goes out as it is', async () => {
  const file = new File(['heic'], 'IMG.HEIC')
  expect(await readImageAttachment(file)).toEqual({
    mimeType: 'image/jpeg',
    base64: btoa('heic'),
    fileName: 'IMG.HEIC',
  })
  expect(await readImageAttachment(new File([''], 'empty.png'))).toBeNull()
  expect(await readImageAttachment(new File(['text'], 'notes.txt'))).toBeNull()
})
