import { afterEach, expect, test, vi } from 'vitest'
import { setHost } from '@/platform/host'
import { createMemoryHost } from '@/platform/host.memory'
import { answerFetch, TEST_AUTH } from '../http/fetch.stub'
import { MiniprogHostApi } from './host-api'
import { pickLocalFile } from './pick-local-file'

afterEach(() => vi.unstubAllGlobals())

/** Stands in for the user at the system's file dialog. */
function choose(text: string | null): void {
  vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementationOnce(function (
    this: HTMLInputElement,
  ) {
    const chosen = new DataTransfer()
    if (text !== null) chosen.items.add(new File([text], 'app.opk'))
    this.files = chosen.files
    this.dispatchEvent(new Event(text === null ? 'cancel' : 'change'))
  })
}

test('a refused package is sent again without asking for the file, an installed one is not', async () => {
  setHost(createMemoryHost())
  const api = new MiniprogHostApi(
    () => TEST_AUTH,
    () => {},
  )
  const sent = answerFetch([409, { code: 'EXISTS' }], [200, { app: { pkg: 'b' } }], [200, {}])

  choose('package')
  expect(await api.importPackage({})).toMatchObject({ ok: false, code: 'EXISTS' })
  const again = await api.importPackage({ retry: true, as: 'b' })
  expect(again).toEqual({ ok: true, data: { app: { pkg: 'b' } } })
  expect(sent.map((request) => request.path)).toEqual([
    '/api/client/miniapp/import',
    '/api/client/miniapp/import?as=b',
  ])
  expect(sent[1]?.body).toEqual(new TextEncoder().encode('package'))

  choose(null)
  expect(await api.importPackage({ retry: true })).toEqual({ ok: true, data: { cancelled: true } })
  expect(document.querySelector('input[type=file]')).toBeNull()
})

test('a chosen file that cannot be read is asked for again, and none is sent in its place', async () => {
  setHost(createMemoryHost())
  const api = new MiniprogHostApi(
    () => TEST_AUTH,
    () => {},
  )
  const sent = answerFetch([503, {}], [200, {}])
  choose('the one before')
  await api.importPackage({})
  choose('in a cloud that is away')
  vi.spyOn(File.prototype, 'arrayBuffer').mockRejectedValueOnce(new Error('Gone'))
  expect(await api.importPackage({})).toMatchObject({ ok: false, error: 'Gone' })
  choose('there by now')
  await api.importPackage({ retry: true })
  expect(sent.map(({ body }) => new TextDecoder().decode(body as Uint8Array))).toEqual([
    'the one before',
    'there by now',
  ])
})

test('a dialog that is closed without a word counts as closed', async () => {
  vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementationOnce(() => {
    window.dispatchEvent(new Event('focus'))
  })
  expect(await pickLocalFile()).toBeNull()
  expect(document.querySelector('input[type=file]')).toBeNull()
})
