import { beforeEach, expect, test } from 'vitest'
import { answerFetch } from '@/api/http/fetch.stub'
import { nameByModel } from './chat-titles'
import { openTestAgent, type TestAgent } from './test-agent'

let agent: TestAgent

beforeEach(async () => {
  agent = await openTestAgent()
  agent.chat.title = 'plan a trip'
})

const name = () => nameByModel(agent, 'chat', 'plan a trip')

const titled = (content: string) => ({ choices: [{ message: { content } }] })

test('the model names the chat, and the server learns the name', async () => {
  const requests = answerFetch(
    [200, { id: 'llm-1' }],
    [200, titled('"Trip planning"\n')],
    [200, {}],
  )
  await name()
  expect(agent.chat.title).toBe('Trip planning')
  await expect.poll(() => requests).toHaveLength(3)
  expect(requests[2]).toMatchObject({ method: 'PATCH', body: { title: 'Trip planning' } })
  expect(agent.logged.map(({ event }) => event)).toEqual([
    'title-generation-start',
    'title-generation-complete',
  ])
})

test.each([
  ['**Trip to Lisbon**', 'Trip to Lisbon'],
  ['# "*Trip* to `Lisbon`"', '*Trip* to Lisbon'],
  ['_"Trip to Lisbon"_', 'Trip to Lisbon'],
  ['“里斯本之旅”', '里斯本之旅'],
  ['"Dune" and "Emma"', '"Dune" and "Emma"'],
  ["'What's new'", "What's new"],
  ['What A* does in snake_case', 'What A* does in snake_case'],
])('a title written as %j reads %j', async (written, title) => {
  agent.chat.llmSessionId = 'llm-1'
  answerFetch([200, titled(written)], [200, {}])
  await name()
  expect(agent.chat.title).toBe(title)
})

test.each([
  [200, titled(' '), 'warn', 'Model returned an empty title.'],
  [402, { error: { code: 'CREDIT_BUDGET_EXCEEDED' } }, 'error', /monthly credit limit/],
  [200, '<html>', 'error', /JSON/],
])('an answer %d %j leaves the title as it was', async (status, body, level, error) => {
  agent.chat.llmSessionId = 'llm-1'
  answerFetch([status, body])
  await name()
  expect(agent.chat.title).toBe('plan a trip')
  expect(agent.logged[1]).toMatchObject({ event: 'title-generation-error', level })
  expect(agent.logged[1]?.error).toMatch(error)
})

test('a name that the user gives meanwhile stays', async () => {
  agent.chat.llmSessionId = 'llm-1'
  answerFetch([200, titled('Trip planning')])
  const naming = name()
  agent.chat.title = 'Lisbon'
  await naming
  expect(agent.chat.title).toBe('Lisbon')
})

test('nobody is asked for a title that the user does not want', async () => {
  await agent.settings.members.setChatSettings({ generateTitles: false })
  const requests = answerFetch()
  await name()
  expect([requests, agent.logged]).toEqual([[], []])
})
