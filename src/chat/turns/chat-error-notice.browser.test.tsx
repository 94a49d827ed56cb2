import { expect, test } from 'vitest'
import { renderHook } from 'vitest-browser-react'
import { I18nProvider } from '@/foundation/i18n/I18nProvider'
import { chatOf, message, testScreen } from '../state/test-core'
import { useChatErrors } from './chat-error-notice'

const english = { preference: 'en', resolved: 'en' } as const

async function openChat(...messages: Parameters<typeof chatOf>[1]) {
  const { core } = testScreen([chatOf('c', messages), chatOf('other', [])])
  const { result } = await renderHook(() => useChatErrors(core), {
    wrapper: ({ children }) => <I18nProvider initialLocale={english}>{children}</I18nProvider>,
  })
  return {
    core,
    errors: result.current,
    update: (...newer: typeof messages) => core.takeOver(chatOf('c', newer)),
    notice: () => core.store.get().chatErrorBySession.c?.error,
  }
}

const failed = message('a1', { turnOutcome: 'error' })
const explained = { ...failed, streamError: 'No such model' }

test('a failure is told when the chat opens, and once dismissed only when it opens again', async () => {
  const { core, errors, update, notice } = await openChat(message('u1'), explained)
  expect(notice()).toBe('No such model')

  errors.clearChatError('c')
  update(message('u1', { reactions: [] }), explained)
  expect(notice()).toBeUndefined()

  core.go({ selectedId: 'other' })
  core.takeOver(chatOf('other', []))
  core.go({ selectedId: 'c' })
  update(message('u1'), explained)
  expect(notice()).toBe('No such model')
})

test('a continuation that failed stays told while the chat is polled', async () => {
  const stopped = message('a1', { turnOutcome: 'stopped' })
  const { errors, update, notice } = await openChat(message('u1'), stopped)
  errors.showChatError('c', 'continue-failed', { messageId: 'a1', error: 'Not now' })
  update(message('u1', { reactions: [] }), stopped)
  expect(notice()).toBe('Not now')
})

test('a failure is over when the user has written again, however the next reply ends', async () => {
  const { update, notice } = await openChat(message('u1'), explained)
  update(message('u1'), explained, message('u2'), message('a2', { turnOutcome: 'stopped' }))
  expect(notice()).toBeUndefined()
})

test('a failure stays told when the server no longer says why, until the reply is complete', async () => {
  const { errors, update, notice } = await openChat(message('u1'), message('a1'))
  errors.showChatError('c', 'stream-error', { messageId: 'a1', error: 'No such model' })
  update(message('u1'), explained)
  update(message('u1'), failed)
  expect(notice()).toBe('No such model')
  update(message('u1'), message('a1', { turnOutcome: 'complete' }))
  expect(notice()).toBeUndefined()
})
