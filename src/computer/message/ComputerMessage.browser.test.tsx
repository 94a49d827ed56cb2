import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { I18nProvider } from '@/foundation/i18n/I18nProvider'
import { ComputerMessage } from './ComputerMessage'

test.each([
  ['reasoning', true, 'Thought process'],
  ['no reasoning', false, '…'],
])(
  'of a reply that was stopped amid its thoughts, a chat with %s shows something',
  async (_what, showThinking, shown) => {
    await render(
      <I18nProvider initialLocale={{ preference: 'en', resolved: 'en' }}>
        <ComputerMessage
          message={{
            id: 'a1',
            role: 'assistant',
            content: '<think>The shortest way',
            createdAt: '2026-01-01T00:00:00.000Z',
            turnOutcome: 'stopped',
          }}
          models={[]}
          isStreaming={false}
          showProcess={showThinking}
          showThinking={showThinking}
          processingOnly={!showThinking}
          showSpeakerName={false}
          userAvatar={null}
          onOpenArtifact={() => {}}
          onStop={() => {}}
        />
      </I18nProvider>,
    )
    await expect.element(page.getByText(shown, { exact: true })).toBeVisible()
  },
)
