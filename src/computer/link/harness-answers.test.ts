/*
 * Feeds malformed answers to the readers and checks what survives. The rule under test is that an
 * unreadable optional part is left out, an unreadable part with a default gets that default, and a
 * record without a required part is dropped or, at the top, makes the expect functions throw.
 */
import { expect, it } from 'vitest'
import { applyCatalogPatch } from './catalog-changes'
import {
  expectSessionView,
  expectSubmitResult,
  readCatalog,
  readCatalogPatch,
} from './harness-answers'

/**
 * What a session summary falls back to when only its id can be read.
 */
const task = { title: '', revision: 0, occupancy: { state: 'idle' } }

it('what is odd in the answer of a computer is passed over, and the rest is shown', () => {
  const good = { id: 'a1', role: 'assistant', content: 'Good', createdAt: '2026-01-01T00:00:00Z' }
  const view = expectSessionView({
    session: { id: 's', title: {}, occupancy: { state: 7 }, responseMode: [] },
    messages: [
      null,
      { role: 'user' },
      { id: 'x', role: 'tool' },
      { id: 'u1', role: 'user', images: 'none', toolExecutions: [null, { summary: 'Read' }] },
      good,
    ],
    activeTurn: { turnId: 't', pendingAskUser: { id: 'q' }, pendingPermission: { id: 'p' } },
    artifacts: [{ path: 'a.md', bytes: '7' }, { path: 7 }, 'b.md'],
  })
  // Of five messages three go: the null, the one without an id and the one with the role tool. Odd
  // tool runs are dropped before numbering, so the run at index 1 becomes run-0.
  expect(view.messages).toEqual([
    {
      id: 'u1',
      role: 'user',
      content: '',
      createdAt: '',
      toolExecutions: [{ id: 'run-0', toolName: '', status: 'success', summary: 'Read' }],
    },
    good,
  ])
  // Text is no number, so the bytes '7' become 0. Entries without a readable path are gone.
  expect(view.artifacts).toEqual([{ path: 'a.md', bytes: 0, updatedAt: '' }])
  expect(view.session).toEqual({ id: 's', ...task })
  // A question without its questions can't be answered and is left out, while a permission needs
  // no more than its id.
  expect(view.activeTurn).not.toHaveProperty('pendingAskUser')
  expect(view.activeTurn?.pendingPermission).toMatchObject({ operation: '', path: '' })
  expect(expectSessionView({ session: { id: 's' } }).messages).toEqual([])
  // A view without a session can't be shown at all, so this one fails as a whole.
  expect(() => expectSessionView({ messages: [] })).toThrow('电脑没有完成')
})

it('a computer with odd entries in its catalog can be used', () => {
  const catalog = readCatalog({
    hostDeviceId: 'studio',
    sessions: [{ id: 's', title: null, updatedAt: {} }, {}],
    orbels: [{ id: 'ren', name: {}, activity: 'away' }],
    models: [{ id: 'm', name: [null], reasoningEfforts: 7 }],
    groupChats: [{ id: 'g', title: 7, memberNames: { ren: {} }, iconParts: [{}, 'G'] }],
  })
  expect(catalog).toMatchObject({
    maxConcurrentChatTurns: 1,
    sessions: [{ id: 's', ...task }],
    orbels: [{ id: 'ren', name: '', avatarId: '', homeSessionId: '' }],
    models: [{ id: 'm', name: '' }],
    groupChats: [{ id: 'g', title: '', memberNames: {}, iconParts: ['G'] }],
  })
  // Null models read as not told, which is why the patched catalog below still has model m.
  const patch = readCatalogPatch({
    models: null,
    upsertSessions: [null, { id: 'new', title: {} }],
    usedSlots: 1,
  })
  expect(applyCatalogPatch(catalog!, patch!)).toMatchObject({
    models: [{ id: 'm' }],
    sessions: [{ id: 's' }, { id: 'new', ...task }],
    usedSlots: 1,
  })
})

it('a message counts as taken only when the computer says so', () => {
  const turn = { sessionId: 's', intentId: 'i' }
  // The answer names neither session nor intent, so both are filled in from the turn that was
  // sent.
  expect(expectSubmitResult({ status: 'inserted', revision: 2 }, turn)).toMatchObject(turn)
  for (const odd of [null, {}, { status: 'ok' }]) {
    expect(() => expectSubmitResult(odd, turn)).toThrow('电脑没有完成')
  }
})
