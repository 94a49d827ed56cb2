import { afterEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { renderWithClient } from '../render-with-client'
import { CloudJobsSection } from './CloudJobsSection'

afterEach(() => vi.restoreAllMocks())

test('a task ends for good only when the user agrees', async () => {
  const agree = vi.spyOn(window, 'confirm').mockReturnValueOnce(false).mockReturnValueOnce(true)
  const control = vi.fn(async () => {})
  const job = { id: 'j1', status: 'running' }
  await renderWithClient(
    {},
    <CloudJobsSection
      running={[job]}
      recent={[]}
      onOpenResult={() => {}}
      onResume={control}
      onControl={control}
    />,
  )
  const end = page.getByRole('button', { name: 'End', exact: true })
  await end.click()
  await expect.poll(() => agree.mock.calls).toHaveLength(1)
  await expect.element(end).toBeEnabled()
  expect(control).not.toHaveBeenCalled()
  await end.click()
  await expect.poll(() => control.mock.calls).toEqual([['j1', 'cancel']])
})
