import { expect, test } from 'vitest'
import { createCloudSession, patchCloudSession, postPackComments } from '@/api/chat/cloud-sessions'
import { submitCloudTurn } from '@/api/chat/cloud-turns'
import { followTurn, say, signInWithEndpoint } from '../chats/test-device'
import { calling, streamed } from '../model/test-endpoint'

test('what a reply in a quick chat has done between its messages is undone at once', async () => {
  const { endpoint, device } = await signInWithEndpoint()
  const { id } = await createCloudSession(device)
  await patchCloudSession(device, id, { responseMode: 'high-responsiveness' })
  const path = 'toast.txt'
  const writing = (content: string) => {
    const name = 'workspace_write'
    const call = { name, arguments: JSON.stringify({ path, content }) }
    const tool_calls = [{ index: 0, id: content, type: 'function', function: call }]
    return streamed([{ content: 'One moment.' }, { tool_calls }], { finish: 'tool_calls' })
  }
  const fine = streamed([{ content: 'Fine.' }])
  endpoint.answers.push(writing('A long toast'), fine, writing('A toast'), writing('Toast'), fine)
  endpoint.answers.push(calling(['workspace_restore', { path }], ['workspace_read', { path }]))
  for (const wish of ['Write', 'Shorter, and shorter still', 'Put it back']) {
    const { turnId } = await submitCloudTurn(device, id, wish)
    await followTurn(device, turnId)
  }
  expect(endpoint.requests.at(-1)?.messages.at(-1)?.content).toBe('A long toast')
})

test('a comment that the user has added since stays when the agent’s change is undone', async () => {
  const { endpoint, device } = await signInWithEndpoint()
  const path = 'art/_comments.md'
  const fine = streamed([{ content: 'Fine.' }])
  endpoint.answers.push(
    calling(['workspace_write', { path: 'art/_index.md', content: '# Art' }]),
    calling(['workspace_write', { path, content: 'Warmer' }]),
    fine,
    calling(['workspace_write', { path, content: 'Warmer: done' }]),
    fine,
    calling(['workspace_restore', { path }], ['workspace_read', { path }]),
  )
  const { chatId, turn } = await say(device, 'Draw')
  await followTurn(device, turn.turnId)
  await followTurn(device, (await submitCloudTurn(device, chatId, 'Warmer')).turnId)
  await postPackComments(device, chatId, 'art', [{ text: 'Brighter' }])
  await followTurn(device, (await submitCloudTurn(device, chatId, 'It is not done')).turnId)
  expect(endpoint.requests.at(-1)?.messages.at(-1)?.content).toMatch(/^Warmer\n.+Brighter/s)
})
