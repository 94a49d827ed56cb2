import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import type { CloudAgentActivity } from '@/api/chat/cloud-chat-records'
import { postCloudOrbel } from '@/api/orbels/cloud-orbels'
import { calling, inAMoment, startTestEndpoint, streamed } from '../model/test-endpoint'
import { kill, startServerProcess } from '../test-process'
import { signInTo } from '../test-server'

const writePack = calling(['workspace_write', { path: 'party/_index.md', content: '# Party' }])

/** The chat of an orbel with a model that a test plays, and a way to kill its server and start it anew. */
async function openChat() {
  const stateFolder = mkdtempSync(join(tmpdir(), 'orbel-tasks-'))
  const endpoint = await startTestEndpoint({ takesAnyOption: true })
  const model = `ORBEL_LLM_URL=${endpoint.url} ORBEL_LLM_MODEL=model`
  const start = () => startServerProcess(stateFolder, model)
  onTestFinished(() => {
    endpoint.stop()
    rmSync(stateFolder, { recursive: true })
  })
  let server = await start()
  let phone = await signInTo(server)
  const about = { name: 'Theo', avatarId: 'kai', soul: 'Calm.', timersEnabled: true }
  const { orbel } = await postCloudOrbel(phone, { ...about, skillIds: ['tasks', 'files'] })
  const chat = `/api/chat/sessions/${orbel.homeSessionId}`
  const job = async () => {
    const { data } = await phone.send('GET', `${chat}/status`)
    return (data as { agentActivity: CloudAgentActivity }).agentActivity.recentJobs?.[0]
  }
  return {
    endpoint,
    job,
    /** The answers are for the task alone: the reply that starts it goes on beside it. */
    async startTask(...answers: typeof endpoint.answers) {
      const task = { summary: 'Party', instructions: 'Prepare my party' }
      const next: (typeof answers)[number] = (response) => {
        const tools = endpoint.requests.at(-1)?.tools ?? []
        const isReply = tools.some((tool) => tool.function.name === 'task_start')
        return ((!isReply && answers.shift()) || streamed([{ content: 'Fine.' }]))(response)
      }
      endpoint.answers.push(calling(['task_start', task]), ...Array(answers.length + 1).fill(next))
      await phone.send('POST', `${chat}/turns`, { content: 'Prepare my party in the background' })
    },
    async resume(body = {}) {
      return phone.send('POST', `${chat}/subagent-jobs/${(await job())?.id}/resume`, body)
    },
    async restart() {
      await kill(server.child)
      server = await start()
      phone = await signInTo(server)
    },
  }
}

test('a task that goes on knows what it has done, after a kill of the server and a review', async () => {
  const { endpoint, job, startTask, resume, restart } = await openChat()
  const lastWords = () => String(endpoint.requests.at(-1)?.messages.at(-1)?.content)
  const schedule = { type: 'daily', timeOfDay: '08:30' }
  const remind = calling(['reminder_set', { name: 'Buy balloons', text: 'Balloons!', schedule }])
  await new Promise<void>((resolve) => startTask(writePack, remind, () => resolve()))

  await restart()
  expect(await job()).toMatchObject({ status: 'incomplete', stopReason: 'restart' })
  expect(JSON.stringify((await resume()).data)).not.toContain('Prepare my party')
  await expect.poll(job).toMatchObject({ status: 'review', reviewPacks: ['/workspace/party'] })
  const done = /^Prepare my party\n.*party\/_index\.md.*Buy balloons/s
  expect(lastWords()).toMatch(done)

  await resume({ note: 'More red' })
  expect((await resume()).status).toBe(409)
  await expect.poll(job).toMatchObject({ status: 'ok' })
  expect(lastWords()).toMatch(done)
  expect(lastWords()).toMatch(/Fine\..*More red\n\n\[sent [^\n]+\]$/s)
})

test('a task that was cut off for its many steps is not called done', async () => {
  const { endpoint, job, startTask } = await openChat()
  await startTask(...Array(25).fill(writePack))
  await expect
    .poll(job)
    .toMatchObject({ status: 'incomplete', stopReason: 'rounds', canResume: true })
  await startTask()
  const told = () => endpoint.requests.map(({ messages }) => String(messages[0]?.content))
  await expect.poll(told).toContainEqual(expect.stringContaining('\n- Party: incomplete\n'))
})

test('what a task has done to a note is undone alone, and no message was written anew for it', async () => {
  const { endpoint, startTask } = await openChat()
  const path = 'Diary.md'
  const told = () => endpoint.requests.map(({ messages }) => messages.at(-1)?.content)
  await startTask(calling(['vault_write', { path, content: 'Monday' }]))
  await expect.poll(told).toContain('Added Diary.md.')
  await startTask(calling(['vault_edit', { path, text: 'Tuesday' }]))
  await expect.poll(told).toContainEqual(expect.stringContaining('Monday\nTuesday'))
  await startTask(calling(['vault_restore', { path }], ['vault_read', { path }]))
  await expect.poll(told).toContain('Monday')
  expect(JSON.stringify(endpoint.requests)).not.toContain('written a message anew')
})

test('what waits for the user stays in sight, however often a reminder has worked since', async () => {
  const { endpoint, job, startTask } = await openChat()
  await startTask(writePack)
  await expect.poll(job).toMatchObject({ status: 'review' })
  const news = { text: 'News', task: 'Sum up the news', schedule: inAMoment }
  const reminders = Array.from({ length: 10 }, (_, at): [string, object] => [
    'reminder_set',
    { ...news, name: `${at}` },
  ])
  const isDone = () =>
    endpoint.requests.filter(({ messages }) =>
      /Sum up the news/.test(String(messages.at(-1)?.content)),
    ).length
  endpoint.answers.push(calling(...reminders))
  await startTask()
  await expect.poll(isDone).toBe(10)
  await expect.poll(job).toMatchObject({ status: 'review' })
})
