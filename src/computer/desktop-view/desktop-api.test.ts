import { afterEach, expect, it, vi } from 'vitest'
import { createDesktopViewApi, loadDesktopScreens } from './desktop-api'

const auth = { webUrl: 'https://orbel.example', accessToken: 'token', deviceId: 'phone' }

afterEach(() => vi.unstubAllGlobals())

it('passes over what is odd in the answers of a cloud computer', async () => {
  const answers = [
    { running: 'yes', screens: [null, { screenId: {} }, { screenId: 1, holder: { name: {} } }] },
    { viewId: 'view', canvas: { width: 0, height: 800 }, stream: { lastError: {} }, input: {} },
    { canvas: null },
  ]
  vi.stubGlobal('fetch', async () => Response.json(answers.shift()))
  expect(await loadDesktopScreens(auth)).toEqual({
    liveViewConfigured: false,
    running: false,
    runtimeAvailable: false,
    screens: [{ screenId: '1', holder: { orbelId: '', name: '' } }],
  })
  const { open } = createDesktopViewApi(auth, '1')
  expect(await open()).toEqual({ viewId: 'view', stream: { status: '' } })
  await expect(open()).rejects.toThrow('Failed to open desktop view')
})
