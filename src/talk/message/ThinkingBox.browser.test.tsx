import type { ComponentProps } from 'react'
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { I18nProvider } from '@/foundation/i18n/I18nProvider'
import { ThinkingBox } from './ThinkingBox'

const english = { preference: 'en', resolved: 'en' } as const
const Box = (props: ComponentProps<typeof ThinkingBox>) => (
  <I18nProvider initialLocale={english}>
    <ThinkingBox {...props} />
  </I18nProvider>
)
const typing = page.getByRole('button', { name: 'Orbel is typing' })

test('the dots open once there are thoughts, and close again for the next ones', async () => {
  const screen = await render(<Box isStreaming />)
  await expect.element(typing).toBeDisabled()
  await screen.rerender(<Box partial="First this" />)
  await typing.click()
  await expect.element(page.getByText('First this')).toBeVisible()

  await screen.rerender(<Box thinking="First this" isStreaming={false} />)
  await expect.element(page.getByText('Thought process')).toBeVisible()
  await screen.rerender(<Box thinking="First this" partial="Then that" />)
  await expect.element(typing).toBeVisible()
  expect(page.getByText('First this').elements()).toHaveLength(0)
})

test.each([
  [3000, 'x'.repeat(3000)],
  [3001, `… [earlier thinking omitted] …\n\n${'x'.repeat(3000)}`],
])('of %d characters the last 3,000 are shown', async (length, shown) => {
  await render(<Box thinking={'x'.repeat(length)} />)
  await page.getByText('Thought process').click()
  expect(document.querySelector('pre')?.textContent).toBe(shown)
})

test('keys scroll thoughts that are longer than their box, and stop at no short ones', async () => {
  const text = () => document.querySelector('pre')
  const { rerender } = await render(<Box thinking="Short" />)
  await page.getByText('Thought process').click()
  await expect.element(page.getByText('Short')).toBeVisible()
  await userEvent.keyboard('{Tab}')
  expect(text()).not.toHaveFocus()

  await rerender(<Box thinking={'Long.\n'.repeat(200)} />)
  await expect.poll(() => text()?.tabIndex).toBe(0)
  text()?.focus()
  await userEvent.keyboard('{End}')
  await expect.poll(() => text()?.scrollTop).toBeGreaterThan(0)
})
