import { expect, test, vi } from 'vitest'
import { createMemoryCache } from '../offline/offline-cache'
import type { MiniprogSettings } from '../service/records'
import { ProgramLists } from './program-lists'

const settingsFor = (orbelId: string | null) => ({ orbelId }) as MiniprogSettings

test('an answer that was long under way takes nothing back', async () => {
  let answer = (_: MiniprogSettings) => {}
  const none = async () => []
  const client = {
    listTasks: none,
    listTimers: none,
    listJobRuns: none,
    settings: vi.fn(() => new Promise<MiniprogSettings>((resolve) => (answer = resolve))),
  }
  const lists = new ProgramLists('units', client, createMemoryCache())
  const orbel = () => lists.store.get().settings?.orbelId
  lists.load()
  await vi.waitFor(() => expect(client.settings).toHaveBeenCalledOnce())
  const answerOld = answer
  const refreshed = lists.refresh(['settings'])
  const answerNew = answer
  answerNew(settingsFor('ada'))
  await refreshed
  answerOld(settingsFor(null))
  // All that follows at once has followed by then.
  await new Promise((resolve) => setTimeout(resolve))
  expect(orbel()).toBe('ada')

  const again = lists.refresh(['settings'])
  lists.change({ settings: settingsFor('ren') })
  answer(settingsFor('ada'))
  await again
  expect(orbel()).toBe('ren')
})
