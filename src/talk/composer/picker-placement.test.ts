import { expect, test } from 'vitest'
import { pickerPlacement } from './picker-placement'

const phone = { width: 390, height: 844 }

test.each([
  ['above the button', phone, { left: 60, top: 700 }, { left: 60, width: 280, maxHeight: 422 }],
  ['a button far right', phone, { left: 300, top: 700 }, { left: 98, width: 280, maxHeight: 422 }],
  [
    'a narrow window',
    { width: 300, height: 844 },
    { left: 60, top: 700 },
    { left: 12, width: 276, maxHeight: 422 },
  ],
  ['hardly any room', phone, { left: 60, top: 100 }, { left: 60, width: 280, maxHeight: 160 }],
])('%s', (_name, window, button, placement) => {
  const composer = { left: 12, top: button.top }
  expect(pickerPlacement(composer, button, window)).toEqual({
    ...placement,
    bottom: window.height - button.top + 8,
  })
})
