import { afterEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { TimeOfDayField } from './TimeOfDayField'

afterEach(() => vi.useRealTimers())

async function type(...times: string[]) {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const onChange = vi.fn()
  const { unmount } = await render(
    <TimeOfDayField label="Start" value="02:00" onChange={onChange} />,
  )
  // Each digit typed in such a field is a whole time of its own.
  for (const time of times) await page.getByLabelText('Start').fill(time)
  return { onChange, unmount }
}

test('a time is told once it is complete, not with each digit', async () => {
  const { onChange } = await type('03:00', '03:03', '03:30')
  expect(onChange).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1000)
  expect(onChange).toHaveBeenCalledExactlyOnceWith('03:30')
})

test('a time that was typed last thing is not lost', async () => {
  const { onChange, unmount } = await type('04:00')
  await unmount()
  expect(onChange).toHaveBeenCalledExactlyOnceWith('04:00')
})
