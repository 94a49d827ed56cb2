import { expect, test } from 'vitest'
import { renderHook } from 'vitest-browser-react'
import { I18nProvider } from '@/foundation/i18n/I18nProvider'
import { useChatErrors } from './chat-error-notice'
import { chatOf, message, testScreen } from './test-core'

const english = { preference: 'en', resolved: 'en' } as const

test('a cloud chat tells why its reply failed until the next one', async () => {
  const { core } = testScreen([chatOf('c', [message('u1'), message('a1')], { cloudChat: true })])
  const show = (...messages: Parameters<typeof chatOf>[1]) => core.takeOver(chatOf('c', messages))
  const notice = () => core.store.get().chatErrorBySession.c?.error
  const { result } = await renderHook(() => useChatErrors(core), {
    wrapper: ({ children }) => <I18nProvider initialLocale={english}>{children}</I18nProvider>,
  })

  result.current.showChatError('c', 'stream-error', { messageId: 'a1', error: 'No such model' })
  const failed = message('a1', { turnOutcome: 'error' })
  show(message('u1'), { ...failed, streamError: 'No such model' })
  show(message('u1'), failed)
  expect(notice()).toBe('No such model')
  show(message('u1'), message('a1', { turnOutcome: 'complete' }))
  expect(notice()).toBeUndefined()
})
