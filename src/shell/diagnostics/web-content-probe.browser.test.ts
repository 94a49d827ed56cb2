import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { webContentFrameAttrs } from '@/foundation/layout/frame-tags'
import { setHost } from '@/platform/host'
import { createMemoryHost } from '@/platform/host.memory'
import { installWebContentProbe, runWebContentCensus } from './web-content-probe'

const logged = () => vi.mocked(console.warn).mock.calls.map(([event]) => event)

let host: ReturnType<typeof createMemoryHost>

beforeEach(() => {
  host = createMemoryHost()
  setHost(host)
  vi.spyOn(console, 'warn').mockReturnValue()
})
afterEach(() => {
  document.body.replaceChildren()
  vi.restoreAllMocks()
})

const probeFile = async () =>
  JSON.parse(await host.files.readText('diagnostics/webcontent-probe.json'))

function frame(tags: object, src = 'about:blank'): HTMLIFrameElement {
  const made = document.createElement('iframe')
  for (const [name, value] of Object.entries({ src, ...tags })) made.setAttribute(name, value)
  return made
}

test('the file holds the last forty censuses', async () => {
  for (let i = 0; i < 40; i++) runWebContentCensus(`iframe-added:${i}`)
  runWebContentCensus('pagehide')
  await vi.waitFor(async () => {
    const { bootId, events } = await probeFile()
    expect(bootId).toBe('')
    expect(events).toHaveLength(40)
    expect([events[0].reason, events[39].reason]).toEqual(['iframe-added:1', 'pagehide'])
  }, 25_000)
})

test('follows the frames that come and go, until it is uninstalled', async () => {
  const uninstall = installWebContentProbe()
  const card = document.createElement('div')
  card.append(frame(webContentFrameAttrs('link-viewer', 'https://a.example')), frame({}))
  document.body.append(card)
  await expect
    .poll(() => logged().filter((event) => event === '[WebContentProbe] iframe added'))
    .toHaveLength(2)
  card.remove()
  await expect.poll(() => logged()).toContain('[WebContentProbe] iframe removed')

  runWebContentCensus('visible')
  await vi.waitFor(async () => {
    const { bootId, events } = await probeFile()
    const added = events.filter((event: { reason: string }) => /^iframe-added/.test(event.reason))
    expect(added.slice(-2)).toMatchObject([
      {
        bootId,
        reason: 'iframe-added:link-viewer',
        iframeCount: 2,
        estimatedWebContentProcesses: 3,
        byKind: { 'link-viewer': 1, unmarked: 1 },
        iframes: [{ label: 'https://a.example' }, { label: 'about:blank' }],
      },
      { reason: 'iframe-added:unmarked' },
    ])
  }, 25_000)

  uninstall()
  const before = logged().length
  document.body.append(frame({}))
  await new Promise((resolve) => setTimeout(resolve, 20))
  expect(logged()).toHaveLength(before)
})
