import { expect, test } from 'vitest'
import {
  resolveModelChoice,
  resolveSessionModel,
  toCloudTurnModelId,
  toOnlineModelId,
} from './model-choice'

const choices = (...ids: string[]) => ids.map((id) => ({ id }))

test.each([
  ['m1', choices('m2', 'online:m1'), 'online:m1'],
  ['online:m1', choices('m2', 'm1'), 'm1'],
  ['auto', choices('m2', 'online:auto'), 'online:auto'],
  ['gone', choices('m2', 'auto'), 'auto'],
  [undefined, choices('m2', 'm1'), 'm2'],
  ['m1', [], undefined],
])('a local chat with model %s', (current, offered, id) => {
  expect(resolveModelChoice(offered, current, {})).toBe(id)
})

test.each([
  ['without a reply yet', 'online:m1', undefined, 'online:m1'],
  ['while the server uses it', 'online:m1', ' m1 ', 'online:m1'],
  ['when the server uses another', 'online:m1', 'online:m2', 'online:auto'],
  ['that is automatic', 'auto', 'm2', 'online:auto'],
  ['that is none of the server', 'local', 'm2', 'online:auto'],
])('a cloud chat with a model %s', (_, modelId, routed, id) => {
  const offered = choices('local', 'online:m1', 'online:m2', 'online:auto')
  const reply = { id: 'a', role: 'assistant' as const, content: '', createdAt: '', modelId: routed }
  const messages = [reply, { ...reply, modelId: ' ' }]
  expect(resolveSessionModel(offered, { cloudChat: true, modelId, messages }, {})).toBe(id)
})

test('a model picked since the last reply holds, whatever wrote that reply', () => {
  const message = { id: 'a', content: '', createdAt: '' }
  const messages = [
    { ...message, role: 'assistant' as const, modelId: 'm2' },
    { ...message, role: 'user' as const },
  ]
  const chat = { cloudChat: true, modelId: 'online:m1', messages }
  expect(resolveSessionModel(choices('auto', 'online:m1'), chat, {})).toBe('online:m1')
})

test('what the server reports of a chat counts more than its last reply', () => {
  const reply = { id: 'a', role: 'assistant' as const, content: '', createdAt: '', modelId: 'm1' }
  const chat = { cloudChat: true, modelId: 'online:m1', messages: [reply] }
  const offered = choices('auto', 'online:m1')
  const cloudContextUsage = { model: 'm2' }
  expect(resolveSessionModel(offered, { ...chat, cloudContextUsage }, {})).toBe('auto')
})

test.each([
  ['online:m1', 'm1', 'online:m1'],
  ['m1', 'auto', undefined],
  ['auto', 'auto', 'online:auto'],
  [undefined, 'auto', undefined],
])('model %s of a chat is %s for a turn, %s from the server', (id, turnModel, onlineModel) => {
  expect(toCloudTurnModelId(id)).toBe(turnModel)
  expect(toOnlineModelId(id)).toBe(onlineModel)
})
