import { type ReactNode, useEffect } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { ClientProvider } from '@/client/ClientProvider'
import type { MobileClient } from '@/client/mobile-client'
import { ComputerPermissionPrompt } from '@/computer/message/ComputerPermissionPrompt'
import { I18nProvider } from '@/foundation/i18n/I18nProvider'
import { afterNextFrame } from '@/foundation/layout/taps/after-next-frame'
import type { ChatInteraction } from '@/foundation/records/chat-records'
import { QuestionDialog } from '@/miniprog/runner/QuestionDialog'
import { TabPanel } from '@/miniprog/runner/TabPanel'
import type { MiniprogSettings } from '@/miniprog/service/records'
import { MiniprogSecretsPanel } from '@/miniprog/settings/SecretsPanel'
import { translateMiniprog } from '@/miniprog/texts/use-miniprog-t'
import { SecretImportCard } from '@/talk/interactions/SecretImportCard'
import { useSecretPasteGuard } from '@/talk/paste-guard/use-secret-paste-guard'
import { SessionExpiredDialog } from '../gates/SessionExpiredDialog'
import { PermissionRequestPopup } from './PermissionRequestPopup'
import { VaultClaimDialog } from './VaultClaimDialog'

const SEEN_AT = 10_000

beforeEach(() => {
  vi.spyOn(performance, 'now').mockReturnValue(SEEN_AT)
})
afterEach(() => vi.restoreAllMocks())

const request = { id: 'r', operation: 'read', path: 'Diary.md', description: '' }
const secrets = [{ name: 'GAME', source: 'GAME', set: false }]
const secretImport = { name: 'KEY', disk: 'vm', path: 'key.txt', bytes: 9, deleteAfter: true }
const interaction = { id: 'i', kind: 'secret-import', status: 'pending', deferrable: true }

const stop = () => () => {}
const client = {
  getPermissionSummary: async () => ({ pendingRequests: [request] }),
  respondToPermission: async () => {},
  onPermissionRequest: stop,
  onChatStream: stop,
  getVaultClaimStatus: async () => ({ pendingClaim: { legacyPath: 'vault', entryCount: 3 } }),
  resolveVaultClaim: async () => ({ pendingClaim: null }),
  onVaultClaimStatusChanged: stop,
  onAuthStateChanged: stop,
  fetchSecretPasteWarning: async () => null,
  recordSecretPasteDecision: async () => null,
} as unknown as MobileClient

const t = translateMiniprog('en')
const getClient = () => client

function SecretInMessage() {
  const { confirmSecretPaste, secretPasteDialog } = useSecretPasteGuard(getClient)
  useEffect(() => {
    void confirmSecretPaste('My key is ghp_abcdefghijklmnopqrstuvwxyz0123456789')
  }, [confirmSecretPaste])
  return secretPasteDialog
}

/** What can come up while the user taps at something else, and what it would give or lose. */
const QUESTIONS: [string, answer: string, ReactNode][] = [
  [
    'a mini program asks for a folder',
    'Allow',
    <QuestionDialog
      key="grant"
      question={{ kind: 'grant', path: 'Journal', access: 'read' }}
      name="Game"
      onAnswer={() => {}}
      t={t}
    />,
  ],
  [
    'a mini program leads to the secrets',
    'Use saved secret',
    <TabPanel key="secret" label="Settings" isLedByPage>
      <MiniprogSecretsPanel
        pkg="game"
        settings={{ secrets, savedSecretNames: ['BANK'] } as unknown as MiniprogSettings}
        onChange={() => {}}
        onToast={() => {}}
        t={t}
      />
    </TabPanel>,
  ],
  ['an agent on this device asks', 'Allow once', <PermissionRequestPopup key="own" />],
  [
    'an agent on a computer asks',
    'Allow once',
    <ComputerPermissionPrompt key="computer" request={request} onRespond={() => {}} />,
  ],
  [
    'an agent has prepared a secret',
    'Import',
    <SecretImportCard
      key="import"
      interaction={{ ...interaction, secretImport } as ChatInteraction}
      onConfirm={async () => ({ ok: true })}
    />,
  ],
  ['a message holds a secret', 'Send anyway', <SecretInMessage key="paste" />],
  [
    'notes from before the sign-in are there',
    'Skip and start empty',
    <VaultClaimDialog key="claim" />,
  ],
  [
    'the sign-in has expired',
    'Sign in again',
    <SessionExpiredDialog key="expired" onStay={() => {}} />,
  ],
]

test.each(QUESTIONS)('when %s, a quick tap does not mean "%s"', async (_, answer, question) => {
  await render(
    <ClientProvider client={client}>
      <I18nProvider initialLocale={{ preference: 'en', resolved: 'en' }}>{question}</I18nProvider>
    </ClientProvider>,
  )
  const isList = answer === 'Use saved secret'
  const control = isList ? page.getByRole('combobox') : page.getByRole('button', { name: answer })
  const element = await vi.waitFor(() => control.element(), 25_000)
  await new Promise<void>(afterNextFrame)

  const take = vi.fn()
  // A list opens before the click, a click on its label lets keys choose, and so does Tab.
  const meant = ['mousedown', 'click', 'keydown']
  for (const type of meant) element.addEventListener(type, take)
  const send = (event: Event, at: number) => {
    Object.defineProperty(event, 'timeStamp', { value: at })
    element.dispatchEvent(event)
  }
  const tapAndType = (at: number) => {
    for (const type of ['pointerdown', 'mousedown', 'click']) {
      send(new MouseEvent(type, { bubbles: true, cancelable: true, detail: 1 }), at)
    }
    send(new KeyboardEvent('keydown', { key: 'b', bubbles: true, cancelable: true }), at)
  }
  for (const after of [100, 300, 500, 700]) tapAndType(SEEN_AT + after)
  expect(take).not.toHaveBeenCalled()
  tapAndType(SEEN_AT + 1300)
  expect(take).toHaveBeenCalledTimes(meant.length)
})
