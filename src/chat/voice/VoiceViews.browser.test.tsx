import { createRef } from 'react'
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { I18nProvider } from '@/foundation/i18n/I18nProvider'
import '@/foundation/styles/index.css'
import { ChatComposer } from '../composer/ChatComposer'
import { VoiceHoldPanel } from './VoiceViews'

const nothing = () => {}

test('what the user says can be read above the panel of the composer', async () => {
  const panel = (
    <VoiceHoldPanel holdState="listening" liveText="Hello there" level={0} mode="send" />
  )
  await render(
    <I18nProvider initialLocale={{ preference: 'en', resolved: 'en' }}>
      <div style={{ paddingTop: 200 }}>
        <ChatComposer
          mode="voice"
          voice={{
            available: true,
            quotaExceeded: false,
            toggleLabel: 'Voice',
            onOpenVoice: nothing,
            idleIcon: null,
            panel,
            toolbarLeading: null,
          }}
          draft=""
          onDraftChange={nothing}
          idleHint=""
          editPlaceholder=""
          inputRef={createRef()}
          onOpenEdit={nothing}
          onCollapseEdit={nothing}
          onSend={nothing}
          canSend={false}
          isRunning={false}
          onAttachClick={nothing}
        />
      </div>
    </I18nProvider>,
  )
  const words = page.getByText('Hello there').element()
  const { left, top, width, height } = words.getBoundingClientRect()
  expect(document.elementFromPoint(left + width / 2, top + height / 2)).toBe(words)
})
