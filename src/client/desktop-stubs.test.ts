import { expect, test } from 'vitest'
import type { AgentBootstrap } from './chats/session-records'
import { desktopStubMembers } from './desktop-stubs'

test.each([
  [' Ada ', '你好，我是Ada。'],
  ['  ', '你好，我是Orbel。'],
])('an orbel called "%s" has a greeting', async (name, greeting) => {
  const members = desktopStubMembers(async () => ({}) as AgentBootstrap)
  expect(await members.previewOrbelGreeting({ name, soul: 's' })).toEqual({
    composedSoul: 's',
    greeting,
  })
})
