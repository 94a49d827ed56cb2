import { afterEach, expect, test, vi } from 'vitest'
import { setHost } from '@/platform/host'
import { createMemoryHost } from '@/platform/host.memory'
import { watchWebViewLife } from './web-view-life'

afterEach(() => vi.restoreAllMocks())

test('tells a reload within the same process, and what the page holds when it is seen again', () => {
  setHost(createMemoryHost())
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  const detailsOf = (event: string) =>
    warn.mock.calls.find(([text]) => text.startsWith(`[WebViewLife] ${event}`))?.[1]
  sessionStorage.setItem('orbel_webview_boot', 'earlier')
  const chats = { sessionCount: 7, lastPersistBytes: 1234 }
  const client = { getSessionStorageDiagnostics: () => chats } as never

  const stop = watchWebViewLife(client)
  const { bootId } = detailsOf('boot')
  expect(detailsOf('previous boot')).toEqual({ prev: 'earlier', bootId })
  expect(sessionStorage.getItem('orbel_webview_boot')).toBe(bootId)

  document.dispatchEvent(new Event('visibilitychange'))
  expect(detailsOf('visible')).toMatchObject({ bootId, sessionCount: 7, persistBytes: 1234 })

  stop()
  warn.mockClear()
  document.dispatchEvent(new Event('visibilitychange'))
  window.dispatchEvent(new Event('pagehide'))
  expect(warn).not.toHaveBeenCalled()
})
