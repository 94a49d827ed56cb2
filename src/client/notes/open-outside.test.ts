import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { answerFetch } from '@/api/http/fetch.stub'
import { stubLocalStorage } from '@/foundation/state/local-store.stub'
import { loadCredentials } from '@/platform/credentials/credentials'
import { getHost, setHost } from '@/platform/host'
import { createMemoryHost } from '@/platform/host.memory'
import { VaultFileSystem } from '@/vault/files/vault-file-system'
import { SyncManager } from '@/vault/sync/manager'
import { Account } from '../account/account'
import { openOutsideMembers } from './open-outside'
import { Vault } from './vault'

const outside = { openInAppBrowser: vi.fn(async () => {}), openFile: vi.fn(async () => {}) }

async function openMembers() {
  setHost(createMemoryHost({ outside }))
  const account = new Account(await loadCredentials(getHost().credentials))
  const vault = new Vault(account, new SyncManager('prod'))
  const workspaces = new VaultFileSystem('prod', 'workspace')
  return openOutsideMembers(account, vault, workspaces, async () => {})
}

beforeEach(() => {
  vi.clearAllMocks()
  vi.spyOn(console, 'info').mockImplementation(() => undefined)
  stubLocalStorage()
})
afterEach(() => vi.unstubAllGlobals())

it('opens presentations of notes, workspaces and chats, and nothing else', async () => {
  const members = await openMembers()
  await members.openVaultPresentation('/talk.ppt')
  await members.openPresentation('talk.ppt')
  await members.openSessionPresentation('s1', 'deck.PPTX')
  const ppt = 'application/vnd.ms-powerpoint'
  expect(outside.openFile.mock.calls).toEqual([
    ['vault/talk.ppt', ppt],
    ['workspace/talk.ppt', ppt],
    [
      'workspace/sessions/s1/deck.PPTX',
      'application/vnd.openxmlformats-officedocument.presentationml.presentation',
    ],
  ])
  await expect(members.openVaultPresentation('a.pdf')).rejects.toThrow('Only PowerPoint files')
})

it.each([
  [
    { update: { version: '2', downloadUrl: 'https://a/app', artifacts: { dmg: 'x' } } },
    'https://a/app',
  ],
  [{ update: { version: '2', artifacts: { dmg: 'https://a/dmg' } } }, 'https://a/dmg'],
  [{ update: null }, undefined],
])('opens the download of %j', async (answer, url) => {
  answerFetch([200, answer])
  await (await openMembers()).openUpdateDownload()
  expect(outside.openInAppBrowser.mock.calls).toEqual(url ? [[url]] : [])
})
