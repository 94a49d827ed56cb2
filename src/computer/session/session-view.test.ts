import { expect, it } from 'vitest'
import { expectSessionView, readTurnEvent } from '../link/harness-answers'
import type {
  HarnessCatalog,
  HarnessMessage,
  HarnessSessionView,
  HarnessToolExecution,
} from '../link/harness-records'
import { applyTurnEvent } from './apply-turn-event'
import { applyCatalogToSessionView, insertAcceptedTurn, mergeSessionSnapshot } from './session-view'

const says = (id: string, content: string, fields: Partial<HarnessMessage> = {}) =>
  ({ id, role: id.startsWith('u') ? 'user' : 'assistant', content, ...fields }) as HarnessMessage

const viewOf = (revision: number, messages: HarnessMessage[], isRunning = true) =>
  ({
    revision,
    messagesRevision: revision,
    messages,
    session: { id: 's', revision, occupancy: { state: isRunning ? 'running' : 'idle' } },
    activeTurn: isRunning ? { turnId: 't', streamId: 't', lastEventSeq: 0 } : null,
  }) as HarnessSessionView

const textsOf = ({ messages }: HarnessSessionView) => messages.map(({ content }) => content)

it('a view of the harness never takes back text that has streamed further', () => {
  const current = viewOf(3, [says('u1', 'Hi'), says('a1', 'Good morn')])
  const late = viewOf(3, [says('u1', 'Hi'), says('a1', 'Good')])
  expect(textsOf(mergeSessionSnapshot(current, late))).toEqual(['Hi', 'Good morn'])
  // An older one knows fewer messages, but may know who speaks.
  const older = viewOf(2, [says('u1', 'Hi', { speakerOrbelId: 'ren' })])
  const merged = mergeSessionSnapshot(current, older)
  expect(textsOf(merged)).toEqual(['Hi', 'Good morn'])
  expect(merged.messages[0]?.speakerOrbelId).toBe('ren')
  // After a rewind, fewer messages are the truth, also where the list of tasks has told of it before.
  const anew = viewOf(4, [says('u2', 'Anew')])
  const toldBefore = applyCatalogToSessionView(current, {
    sessions: [anew.session],
  } as HarnessCatalog)
  for (const shown of [current, toldBefore]) {
    expect(textsOf(mergeSessionSnapshot(shown, anew))).toEqual(['Anew'])
  }
})

it('an accepted message written anew takes the place of all that followed', () => {
  const view = viewOf(5, [says('u1', 'One'), says('a1', '1'), says('u2', 'Two'), says('a2', '2')])
  const result = { status: 'accepted', sessionId: 's', revision: 6, userMessageId: 'u3' } as const
  const input = { sessionId: 's', expectedRevision: 5, content: 'Three', rewindFromMessageId: 'u2' }
  const next = insertAcceptedTurn(view, { ...result, intentId: 'i' }, input)
  expect(textsOf(next)).toEqual(['One', '1', 'Three'])
  expect(next.activeTurn).toMatchObject({ status: 'running' })
})

it('a code where text belongs is no text, and an end without a word is a failure', () => {
  const view = viewOf(1, [says('u1', 'Hi'), says('a1', 'Good')])
  const delta = { type: 'delta', messageId: 'a1', delta: 'host_timeout' } as const
  expect(applyTurnEvent(view, delta)).toBe(view)
  const word = applyTurnEvent(view, { ...delta, delta: 'constructor' })
  expect(textsOf(word)).toEqual(['Hi', 'Goodconstructor'])
  const failed = applyTurnEvent(view, { type: 'error', messageId: 'a1' })
  expect(failed.messages[1]).toMatchObject({ content: 'Good', streamError: 'Model request failed' })
  expect(failed).toMatchObject({ activeTurn: null, session: { occupancy: { state: 'idle' } } })
})

it('of tools that come without ids, each run stays and gets its own end', () => {
  const run = (toolName: string, status: 'running' | 'success' | 'error', summary: string) =>
    ({ toolName, status, summary }) as HarnessToolExecution
  const events = [
    run('read', 'running', 'a.md'),
    run('read', 'running', 'b.md'),
    run('list', 'running', 'notes'),
    run('read', 'error', 'b.md'),
    run('list', 'success', 'notes'),
    run('read', 'success', 'a.md'),
    run('read', 'running', 'c.md'),
  ]
  const told = (view: HarnessSessionView, tool: HarnessToolExecution) => {
    const type = tool.status === 'running' ? 'tool-start' : 'tool-complete'
    const event = readTurnEvent({ sessionId: 's', event: { type, messageId: 'a1', tool } })
    return applyTurnEvent(view, event!.event)
  }
  const runsOf = ({ messages }: HarnessSessionView) =>
    messages[1]?.toolExecutions?.map(({ status, summary }) => `${summary} ${status}`)
  const ended = ['a.md success', 'b.md error', 'notes success']
  const empty = viewOf(1, [says('u1', 'Hi'), says('a1', '')])
  expect(runsOf(events.reduce(told, empty))).toEqual([...ended, 'c.md running'])

  // The same where the view of the harness has some of them.
  const toolExecutions = events.slice(0, 3)
  const opened = expectSessionView(
    viewOf(1, [says('u1', 'Hi'), says('a1', '', { toolExecutions })]),
  )
  expect(runsOf(events.slice(3, 6).reduce(told, opened))).toEqual(ended)
})
