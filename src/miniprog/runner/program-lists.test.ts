import { expect, test, vi } from 'vitest'
import { createMemoryCache } from '../offline/offline-cache'
import type { MiniprogSettings } from '../service/records'
import { ProgramLists } from './program-lists'

const settingsFor = (orbelId: string | null) => ({ orbelId }) as MiniprogSettings

const none = async () => []
const listsWith = (settings: () => Promise<MiniprogSettings>) =>
  new ProgramLists(
    'units',
    { listTasks: none, listTimers: none, listJobRuns: none, settings },
    createMemoryCache(),
  )
/** All that follows at once has followed by then. */
const settle = () => new Promise((resolve) => setTimeout(resolve))

test('an answer that was long under way takes nothing back', async () => {
  let answer = (_: MiniprogSettings) => {}
  const ask = vi.fn(() => new Promise<MiniprogSettings>((resolve) => (answer = resolve)))
  const lists = listsWith(ask)
  const orbel = () => lists.store.get().settings?.orbelId
  lists.load()
  await expect.poll(() => ask).toHaveBeenCalledOnce()
  const answerOld = answer
  const refreshed = lists.refresh(['settings'])
  const answerNew = answer
  answerNew(settingsFor('ada'))
  await refreshed
  answerOld(settingsFor(null))
  await settle()
  expect(orbel()).toBe('ada')

  const again = lists.refresh(['settings'])
  lists.change({ settings: settingsFor('ren') })
  answer(settingsFor('ada'))
  await again
  expect(orbel()).toBe('ren')
})

test('what the user has changed stays while the service is asked once more', async () => {
  const ask = vi.fn(async () => settingsFor('ada'))
  const lists = listsWith(ask)
  lists.load()
  await settle()
  lists.change({ settings: settingsFor('ren') })
  ask.mockRejectedValue(new Error('Away'))
  lists.load()
  await settle()
  expect(ask).toHaveBeenCalledTimes(2)
  expect(lists.store.get().settings?.orbelId).toBe('ren')
})
