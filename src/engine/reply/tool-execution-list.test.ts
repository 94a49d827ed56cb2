import { expect, test } from 'vitest'
import type { ToolExecution } from '@/foundation/records/chat-records'
import { dropPreparingToolExecutions, upsertToolExecution } from './tool-execution-list'

const tool = (id: string, change: Partial<ToolExecution> = {}): ToolExecution => ({
  id,
  toolName: 'kb.read',
  status: 'running',
  ...change,
})

const preparing = true as const

test('a started tool takes the place of its preview', () => {
  const previews = [tool('pending-1', { preparing }), tool('t1', { preparing }), tool('t2')]
  const started = tool('t1', { summary: 'Reading' })
  expect(upsertToolExecution(previews, 'tool-start', started)).toEqual([started, tool('t2')])
  expect(upsertToolExecution([tool('t2')], 'tool-complete', started)).toEqual([tool('t2'), started])
})

test('late input does not turn a running tool back into a preview', () => {
  const input = tool('t1', { preparing, summary: '2 KB' })
  expect(upsertToolExecution([tool('t1')], 'tool-input', input)).toEqual([tool('t1')])
  expect(upsertToolExecution([tool('t1', { preparing })], 'tool-input', input)).toEqual([input])
})

test('previews go when the model answers again; an unchanged list stays the same', () => {
  const running = [tool('t1')]
  expect(dropPreparingToolExecutions([tool('t2', { preparing }), ...running])).toEqual(running)
  expect(dropPreparingToolExecutions(running)).toBe(running)
})
