import { useState } from 'react'
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { I18nProvider } from '@/foundation/i18n/I18nProvider'
import { runBackHandlers } from '@/foundation/layout/back-handlers'
import '@/foundation/styles/index.css'
import type { MessageImage } from '@/foundation/records/chat-records'
import { ImageLightbox } from './ImageLightbox'

const picture = (fileName: string, hue: number): MessageImage => {
  const canvas = Object.assign(document.createElement('canvas'), { width: 300, height: 200 })
  const context = canvas.getContext('2d')!
  context.fillStyle = `hsl(${hue} 80% 50%)`
  context.fillRect(0, 0, 300, 200)
  const base64 = canvas.toDataURL('image/png').split(',')[1]!
  return { fileName, mimeType: 'image/png', base64 }
}
const PICTURES = [picture('one', 0), picture('two', 120), picture('three', 240)]

function Gallery({ images }: { images: MessageImage[] }) {
  const [index, setIndex] = useState<number | null>(0)
  return (
    <I18nProvider initialLocale={{ preference: 'en', resolved: 'en' }}>
      {index !== null && (
        <ImageLightbox
          images={images}
          index={index}
          onClose={() => setIndex(null)}
          onNavigate={setIndex}
        />
      )}
    </I18nProvider>
  )
}

const open = (images = PICTURES) => render(<Gallery images={images} />)
const shown = (name: string) => expect.element(page.getByRole('img', { name })).toBeVisible()
const scale = () => page.getByText(/%$/).element().textContent
const isOpen = () => page.getByRole('dialog').elements().length > 0

/** The lightbox of the test before may still be fading away. */
const find = (selector: string) =>
  document.querySelector<HTMLElement>(`.m-lightbox:not(.is-leaving) ${selector}`)!

/** One finger, or two side by side, from the middle of the stage. */
async function touch(steps: [x: number, y: number][], { fingers = 1 } = {}) {
  // The browser lets only real pointers be captured.
  vi.spyOn(Element.prototype, 'setPointerCapture').mockImplementation(() => {})
  const stage = find('.m-lightbox-stage')
  const send = (type: string, [x, y]: [number, number]) => {
    for (let finger = 0; finger < fingers; finger++) {
      const side = finger === 0 ? 1 : -1
      const place = { clientX: innerWidth / 2 + side * x, clientY: innerHeight / 2 + y }
      stage.dispatchEvent(
        new PointerEvent(type, {
          bubbles: true,
          pointerType: 'touch',
          pointerId: finger,
          ...place,
        }),
      )
    }
  }
  send('pointerdown', steps[0]!)
  for (const step of steps.slice(1)) {
    await new Promise((resolve) => setTimeout(resolve, 10))
    send('pointermove', step)
  }
  send('pointerup', steps.at(-1)!)
}

beforeEach(() => page.viewport(390, 844))

test('the images follow one another in a circle, by keys, buttons and fingers', async () => {
  await open()
  await shown('one')
  await userEvent.keyboard('{ArrowLeft}')
  await shown('three')
  await page.getByRole('button', { name: 'Next image' }).click()
  await shown('one')
  await touch([
    [0, 0],
    [-120, 5],
  ])
  await shown('two')
  await expect.element(page.getByText('2/3')).toBeVisible()
})

test('a single image has nothing to leaf to', async () => {
  await open([PICTURES[0]!])
  await userEvent.keyboard('{ArrowRight}')
  await shown('one')
  expect(page.getByRole('button', { name: 'Next image' }).elements()).toHaveLength(0)
})

test('two fingers enlarge; each image begins unzoomed', async () => {
  await open()
  await touch(
    [
      [50, 0],
      [100, 0],
    ],
    { fingers: 2 },
  )
  await expect.poll(() => scale()).toBe('200%')
  await touch([
    [0, 0],
    [-120, 5],
  ])
  await shown('one')
  await userEvent.keyboard('=')
  await expect.poll(() => scale()).toBe('225%')
  await userEvent.keyboard('{ArrowRight}')
  await expect.poll(() => scale()).toBe('100%')
})

test('a pinch that hardly enlarged snaps back', async () => {
  await open()
  await touch(
    [
      [50, 0],
      [51, 0],
    ],
    { fingers: 2 },
  )
  await expect.poll(() => scale()).toBe('100%')
  expect(find('img').style.transform).toBe('translate(0px, 0px) scale(1)')
})

test('a second tap enlarges instead of closing', async () => {
  await open()
  await touch([[100, 0]])
  await touch([[100, 0]])
  await expect.poll(() => scale()).toBe('200%')
  expect(find('img').style.transform).toBe('translate(-50px, 0px) scale(2)')
  await new Promise((resolve) => setTimeout(resolve, 320))
  expect(isOpen()).toBe(true)
})

test.each<[name: string, close: () => unknown]>([
  ['a tap', () => touch([[0, 0]])],
  [
    'a pull down',
    () =>
      touch([
        [0, 0],
        [4, 120],
      ]),
  ],
  ['Back', () => expect(runBackHandlers()).toBe(true)],
  ['Escape', () => userEvent.keyboard('{Escape}')],
  ['its button', () => page.getByRole('button', { name: 'Close' }).click()],
])('%s closes it', async (_name, close) => {
  await open()
  await shown('one')
  await close()
  await expect.poll(() => isOpen()).toBe(false)
})

test('an image that cannot be shown is told, and the next one still opens', async () => {
  await open([{ fileName: 'bad', mimeType: 'image/png', base64: 'AAAA' }, PICTURES[1]!])
  await expect.element(page.getByText("Couldn't load the image")).toBeVisible()
  await userEvent.keyboard('{ArrowRight}')
  await shown('two')
})
