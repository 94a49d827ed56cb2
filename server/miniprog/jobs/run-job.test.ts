import { expect, test } from 'vitest'
import { denied } from '../calls/program-call'
import { runJob } from './run-job'

const run = (source: string, more: Partial<Parameters<typeof runJob>[0]> = {}) =>
  runJob({ name: 'week', source, params: {}, call: async () => null, ...more })

test('a job gets its answers, gives a value and writes lines down', async () => {
  const outcome = await run(
    `async function run({ days }) {
      log('counting', { days })
      const done = await orbel.call('data.read', { name: 'a.json' })
      return { sum: days + done }
    }`,
    { params: { days: 2 }, call: async (_, params) => JSON.stringify(params).length },
  )
  expect(outcome).toEqual({ value: { sum: 19 }, logs: ['counting {"days":2}'] })
})

test('a refusal reaches the job, and its own failure the caller, with what they say', async () => {
  const call = async () => {
    throw denied('Not that folder')
  }
  const source = `async function run() { await orbel.call('vault.read', {}) }`
  expect((await run(source, { call })).error).toMatchObject({
    message: 'Not that folder',
    code: 'PERMISSION_DENIED',
  })
  expect((await run('async function run() { null.x }')).error?.message).toMatch(/null/)
  expect((await run('function run( {')).error?.message).toBeTruthy()
})

test.each([
  ['an endless loop', 'function run() { for (;;); }'],
  ['a wait without end', 'const run = () => new Promise(() => {})'],
  [
    'too much memory',
    'function run() { const all = []; for (;;) all.push("x".repeat(1e6) + all.length) }',
  ],
])('%s ends', async (_, source) => {
  const { error } = await run(source, { timeLimitMs: 300 })
  expect(error?.message).toBeTruthy()
})

test.each([
  ['a function as its result', 'const run = () => () => {}', { value: null }],
  ['a function as a question', "const run = () => orbel.call('a', () => {})", { value: null }],
  [
    'broken JSON',
    `JSON.stringify = () => '{'; const run = () => 1`,
    { error: { message: expect.stringContaining('JSON') } },
  ],
])('%s ends the job at most, and not the server', async (_, source, outcome) => {
  expect(await run(source)).toMatchObject(outcome)
})

test('nothing of the server is within reach', async () => {
  const names = [
    'process',
    'require',
    'fetch',
    'WebAssembly',
    'XMLHttpRequest',
    'Worker',
    'std',
    'os',
  ]
  const { value } = await run(
    `const run = (names) => names.filter((name) => name in globalThis || Function('return typeof ' + name)() !== 'undefined')`,
    { params: names },
  )
  expect(value).toEqual([])
})
