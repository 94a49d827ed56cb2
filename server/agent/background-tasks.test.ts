import { expect, onTestFinished, test } from 'vitest'
import type { CloudAgentActivity } from '@/api/chat/cloud-chat-records'
import { postCloudOrbel } from '@/api/orbels/cloud-orbels'
import { startTestEndpoint, streamed } from '../model/test-endpoint'
import { signInTo, startTestServer } from '../test-server'

const using = (name: string, args: object) =>
  streamed(
    [{ tool_calls: [{ index: 0, id: name, function: { name, arguments: JSON.stringify(args) } }] }],
    { finish: 'tool_calls' },
  )

test('a task that goes on after the user has looked through it knows what it has done', async () => {
  const endpoint = await startTestEndpoint({ takesAnyOption: true })
  const server = await startTestServer({ model: { url: endpoint.url, key: '', name: 'model' } })
  onTestFinished(async () => {
    await server.stop()
    endpoint.stop()
  })
  const phone = await signInTo(server)
  const about = { name: 'Theo', avatarId: 'kai', soul: 'Calm.', skillIds: ['tasks', 'files'] }
  const { orbel } = await postCloudOrbel(phone, about)
  const chat = `/api/chat/sessions/${orbel.homeSessionId}`
  const lastWords = () => String(endpoint.requests.at(-1)?.messages.at(-1)?.content)

  endpoint.answers.push(
    using('task_start', { summary: 'Party', instructions: 'Prepare my party' }),
    using('workspace_write', { path: 'party/_index.md', content: '# Party' }),
  )
  await phone.send('POST', `${chat}/turns`, { content: 'Prepare my party in the background' })
  const jobs = async () => {
    const { data } = await phone.send('GET', `${chat}/status`)
    return (data as { agentActivity: CloudAgentActivity }).agentActivity.recentJobs
  }
  await expect.poll(jobs).toMatchObject([{ status: 'review' }])
  const [job] = (await jobs()) ?? []
  await phone.send('POST', `${chat}/subagent-jobs/${job?.id}/resume`, { note: 'More red' })
  await expect.poll(jobs).toMatchObject([{ status: 'ok' }])
  expect(lastWords()).toMatch(
    /^Prepare my party\n.*workspace\.write.*party\/_index\.md.*More red$/s,
  )
})
