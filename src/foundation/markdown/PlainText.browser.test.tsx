import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { PlainText } from './PlainText'

const paragraphs = () => [...document.querySelectorAll('.m-plain-text p')]
const texts = () => paragraphs().map((paragraph) => paragraph.textContent)

test('what is written later touches only the last paragraph', async () => {
  const text = 'One.\n\nTwo\nlines.\n \n\n\nThree, and then'
  const screen = await render(<PlainText text="" />)
  for (let length = 1; length <= text.length; length++) {
    await screen.rerender(<PlainText text={text.slice(0, length)} />)
  }
  expect(texts()).toEqual(['One.', 'Two\nlines.', 'Three, and then'])

  const [one, two] = paragraphs()
  await screen.rerender(<PlainText text={`${text} more.\n\nFour.`} />)
  expect(texts().slice(2)).toEqual(['Three, and then more.', 'Four.'])
  expect(paragraphs().slice(0, 2)).toEqual([one, two])
})

test('a text that the server corrects is written anew', async () => {
  const screen = await render(<PlainText text={'Wrong.\n\nWorse.'} />)
  await screen.rerender(<PlainText text="Right." />)
  expect(texts()).toEqual(['Right.'])
})

test('an endless paragraph is broken, without losing a character', async () => {
  const text = `${'字'.repeat(3999)}😀${'word '.repeat(2000)}`
  await render(<PlainText text={text} />)
  expect(Math.max(...texts().map(({ length }) => length))).toBeLessThanOrEqual(4000)
  expect(texts().join('')).toBe(text)
})
