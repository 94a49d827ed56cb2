import { expect, test } from 'vitest'
import {
  classifyFreeChatInterrupt,
  decideInterrupt,
  normalizeInterruptDecision,
} from './interrupt-decision'

const thinking = '<think>Let me see'
const early = 'a'.repeat(99)

test.each([
  ['停！', early, 'interrupt', 'strong-signal', true],
  ['Hold on…', thinking, 'interrupt', 'strong-signal', true],
  ['停一下', thinking, 'interrupt', 'rule', true],
  ['继续', thinking, 'continue', 'rule', true],
  ['帮我继续写第二个部分', thinking, 'continue', 'rule', true],
  [`继续${'写'.repeat(19)}`, thinking, 'interrupt', 'rule', true],
  ['👍👍', thinking, 'continue', 'rule', false],
  ['❤️ ❤️!', thinking, 'continue', 'rule', false],
  [`${'🎉'.repeat(40)} so`, thinking, 'interrupt', 'rule', true],
  ['ok!!', thinking, 'continue', 'rule', false],
  ['ok thanks', thinking, 'interrupt', 'rule', true],
  ['Thanks.', early, 'continue', 'rule', false],
  ['What about the second one?', early, 'continue', 'rule', true],
  ['What about the second one?', '', 'interrupt', 'rule', true],
])('%j during %j: %s', (newUserMessage, content, action, source, valuableFollowUp) => {
  const moment = { newUserMessage, assistantCanonicalContent: content, hasRunningTool: false }
  const decision = classifyFreeChatInterrupt(moment)
  expect(decision).toMatchObject({ action, source, valuableFollowUp })
})

test('a running tool is never interrupted by a rule', () => {
  const moment = { assistantCanonicalContent: thinking, hasRunningTool: true }
  const question = classifyFreeChatInterrupt({ ...moment, newUserMessage: 'And the second one?' })
  expect(question).toMatchObject({ action: 'continue', phase: 'tool', valuableFollowUp: true })
  const thumb = classifyFreeChatInterrupt({ ...moment, newUserMessage: '👍' })
  expect(thumb).toMatchObject({ action: 'continue', phase: 'tool', valuableFollowUp: false })
})

test('a reply that has said something goes on, though its newest message is still empty', () => {
  const row = { createdAt: '', logicalTurnId: 't' }
  const next = { ...row, id: 'r2', role: 'assistant', content: '' } as const
  const messages = [
    { ...next, id: 'r1', content: 'Let me see.' },
    { id: 'u', role: 'user', content: 'And tea?', createdAt: '' } as const,
    next,
  ]
  expect(decideInterrupt(messages, next, 'And tea?')).toMatchObject({ phase: 'body_early' })
  expect(decideInterrupt(messages, next, 'Stop')).toMatchObject({ action: 'interrupt' })
})

test('a reply that has used a tool never makes way: it would begin again', () => {
  const tool = { id: 't', toolName: 'file.write', status: 'success' } as const
  const reply = { id: 'r', role: 'assistant', content: '', createdAt: '' } as const
  const next = { id: 'u', role: 'user', content: 'And tea?', createdAt: '' } as const
  const decide = (...toolExecutions: (typeof tool)[]) => {
    const row = { ...reply, toolExecutions }
    return decideInterrupt([row, next], row, next.content).action
  }
  expect([decide(), decide(tool)]).toEqual(['interrupt', 'continue'])
})

test.each([
  ['', 'empty'],
  ['<orbel-tool>{}</orbel-tool>', 'empty'],
  [thinking, 'thinking'],
  [early, 'body_early'],
  [`${early}a`, 'body'],
])('a reply of %j', (assistantCanonicalContent, phase) => {
  const moment = { newUserMessage: 'Hi', assistantCanonicalContent, hasRunningTool: false }
  expect(classifyFreeChatInterrupt(moment).phase).toBe(phase)
})

test.each([
  [
    { action: 'interrupt_discard', source: 'model', phase: 'body', valuableFollowUp: 1 },
    { action: 'interrupt', reason: '', valuableFollowUp: true, source: 'rule', phase: 'body' },
  ],
  [
    { action: 'wait', reason: 'r', source: 'aux' },
    { action: 'continue', reason: 'r', valuableFollowUp: false, source: 'aux', phase: 'empty' },
  ],
  [
    null,
    { action: 'continue', reason: '', valuableFollowUp: false, source: 'rule', phase: 'empty' },
  ],
])('the server decides %j', (answer, decision) => {
  expect(normalizeInterruptDecision(answer)).toEqual({
    ...decision,
    shouldMergeIntoNewReply: false,
  })
})
