import { afterEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { TimeOfDayField } from './TimeOfDayField'

afterEach(() => vi.useRealTimers())

test.each([
  ['the user taps beside it', () => userEvent.click(document.body)],
  ['Enter is pressed', () => userEvent.keyboard('{Enter}')],
  ['the field goes', (unmount: () => Promise<void>) => unmount()],
])('a time is told once, when %s', async (_, finish) => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const onChange = vi.fn()
  const { unmount } = await render(
    <TimeOfDayField label="Start" value="02:00" onChange={onChange} />,
  )
  // As the field reads "11:30" while it is typed, however slowly.
  for (const time of ['01:00', '11:00', '11:03', '11:30']) {
    await page.getByLabelText('Start').fill(time)
    await vi.advanceTimersByTimeAsync(60_000)
  }
  vi.useRealTimers()
  expect(onChange).not.toHaveBeenCalled()
  await finish(unmount)
  expect(onChange).toHaveBeenCalledExactlyOnceWith('11:30')
})
