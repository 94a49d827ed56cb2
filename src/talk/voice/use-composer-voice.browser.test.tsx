import { useRef } from 'react'
import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { ClientProvider } from '@/client/ClientProvider'
import type { MobileClient } from '@/client/mobile-client'
import { I18nProvider } from '@/foundation/i18n/I18nProvider'
import { createStore, useOwnStore, useStore } from '@/foundation/state/store'
import type { createHoldToTalk, HoldToTalkOptions, HoldToTalkState } from './hold-to-talk'
import { useComposerVoice } from './use-composer-voice'

/** With what a finger on the composer calls. */
let options: () => HoldToTalkOptions
vi.mock('./hold-to-talk', () => ({
  createHoldToTalk(given: typeof options): ReturnType<typeof createHoldToTalk> {
    options = given
    return {
      store: createStore<HoldToTalkState>({
        ...{ holdState: 'idle', holdAction: 'fill', liveText: '', micLevel: 0 },
        ...{ errorToast: null, quotaBanner: false, micPurposeVisible: false },
      }),
      beginHold() {},
      bindInputLongPress: () => () => {},
      cancel() {},
    }
  },
}))

const client = {
  onAuthStateChanged: () => () => {},
  getAsrStatus: () => null,
  isAsrFeatureAvailable: () => true,
  isAsrQuotaExceeded: () => false,
  getAsrCredentialAuth: () => null,
} as Partial<MobileClient> as MobileClient

/** A composer whose messages can't be sent. */
function Composer() {
  const store = useOwnStore(() => ({ draft: '' }))
  const draft = useStore(store, (state) => state.draft)
  const shellRef = useRef<HTMLDivElement>(null)
  const inputRef = useRef<HTMLTextAreaElement>(null)
  useComposerVoice({
    ...{ mode: 'edit', setMode() {}, hasImages: false, mayWrite: true },
    ...{ draft, shellRef, inputRef },
    changeDraft: (change) => store.set(({ draft }) => ({ draft: change(draft) })),
    openEdit: () => inputRef.current?.focus(),
    onSendText: async () => false,
  })
  return (
    <div ref={shellRef}>
      <textarea
        ref={inputRef}
        value={draft}
        onChange={({ target }) => store.set({ draft: target.value })}
      />
    </div>
  )
}

test.each([
  ['into an empty field', 'onFillDraft', '', 'and te', 'Call Ann and tea'],
  ['until the line broke', 'onFillDraft', 'Buy milk', 'Buy milk', 'Buy milk Call Anna'],
  ['in vain', 'onSendText', 'Buy milk', 'Buy milk and te', 'Buy milk Call Ann and tea'],
  ['beside a draft that was sent', 'onSendText', 'Buy milk', 'And te', 'Call Ann And tea'],
] as const)(
  'words spoken %s stand after what was there, and before what was typed since',
  async (_where, deed, before, byThen, all) => {
    const screen = await render(
      <I18nProvider initialLocale={{ preference: 'en', resolved: 'en' }}>
        <ClientProvider client={client}>
          <Composer />
        </ClientProvider>
      </I18nProvider>,
    )
    const field = screen.getByRole('textbox')
    await field.fill(before)
    let understand = (_words: string) => {}
    options()[deed](new Promise((resolve) => (understand = resolve)))
    await field.fill(byThen)
    understand('Call Ann')
    await expect.element(field).toHaveValue(expect.stringContaining('Ann'))
    await userEvent.keyboard('a')
    await expect.element(field).toHaveValue(all)
  },
)
