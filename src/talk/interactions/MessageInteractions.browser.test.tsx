import type { ComponentProps } from 'react'
import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { I18nProvider } from '@/foundation/i18n/I18nProvider'
import type { AskUserQuestion, ChatInteraction } from '@/foundation/records/chat-records'
import { MessageInteractions } from './MessageInteractions'

const DAY_MS = 24 * 60 * 60_000
const timeAgo = (days: number) => new Date(Date.now() - days * DAY_MS).toISOString()

const option = (label: string) => ({ id: label.toLowerCase(), label })

function asked(changes: Partial<ChatInteraction> = {}): ChatInteraction {
  return {
    id: crypto.randomUUID(),
    kind: 'ask',
    status: 'pending',
    deferrable: true,
    turnId: '',
    createdAt: timeAgo(1),
    questions: [
      {
        id: 'place',
        prompt: 'Where to?',
        options: [option('Sea'), option('Hills')],
        allowMultiple: false,
        allowOther: false,
      },
    ],
    ...changes,
  }
}

const show = (
  interaction: ChatInteraction,
  handlers: Omit<ComponentProps<typeof MessageInteractions>, 'interactions'> = {},
) =>
  render(
    <I18nProvider initialLocale={{ preference: 'en', resolved: 'en' }}>
      <MessageInteractions interactions={[interaction]} {...handlers} />
    </I18nProvider>,
  )

const button = (name: string) => page.getByRole('button', { name, exact: true })

test.each<[string, Partial<ChatInteraction>, string]>([
  ['asked 8 days ago', { createdAt: timeAgo(8) }, 'ExpiredWhere to?'],
  ['answered elsewhere', { status: 'answered' }, 'AnsweredWhere to?'],
  [
    'answered with an option',
    { status: 'answered', answers: [{ questionId: 'place', selectedOptionIds: ['sea'] }] },
    'AnsweredWhere to?Sea',
  ],
  ['that the turn waits for', { deferrable: false }, ''],
])('a question %s', async (_when, changes, text) => {
  const { container } = await show(asked(changes), { onRespond: vi.fn() })
  expect(container.textContent).toBe(text)
})

test.each<[string, Partial<ChatInteraction>]>([
  ['answered', { answers: [{ questionId: 'place', selectedOptionIds: ['sea'] }] }],
  ['cancelled', {}],
  ['pending', {}],
])('a long question takes little room once it is settled: %s', async (status, changes) => {
  const [place] = asked().questions
  const prompt = 'Where to?\n'.repeat(30)
  const questions = [{ ...place, prompt }] as AskUserQuestion[]
  const question = asked({ ...changes, questions, status: status as ChatInteraction['status'] })
  const latestUserReplyAt = Date.now()
  const { container } = await show(question, { onRespond: vi.fn(), latestUserReplyAt })
  expect(container.textContent).toContain(prompt)
  expect(container.clientHeight).toBeLessThan(200)
})

test('a question that came without options is answered in own words', async () => {
  const bare = { id: 'why', prompt: 'Why?', allowOther: true } as AskUserQuestion
  const onRespond = vi.fn().mockResolvedValue({ ok: true })
  await show(asked({ questions: [bare] }), { onRespond })
  await page.getByRole('textbox').fill('Because')
  await button('Continue').click()
  const answers = [{ questionId: 'why', selectedOptionIds: [], otherText: 'Because' }]
  expect(onRespond).toHaveBeenCalledExactlyOnceWith(expect.anything(), { answers })
})

test('what was chosen and typed so far is there again after a look elsewhere', async () => {
  const [place] = asked().questions
  const question = asked({ questions: [{ ...place, allowOther: true }] as AskUserQuestion[] })
  const { unmount } = await show(question, { onRespond: vi.fn() })
  await page.getByRole('radio', { name: 'Sea' }).click()
  await page.getByRole('textbox').fill('with a dog')
  await unmount()

  await show(question, { onRespond: vi.fn() })
  await expect.element(page.getByRole('radio', { name: 'Sea' })).toBeChecked()
  await expect.element(page.getByRole('textbox')).toHaveValue('with a dog')
})

test('a question that the user wrote past can still be answered, and a refusal says why', async () => {
  const onRespond = vi.fn().mockResolvedValue({ ok: false, code: 'ASK_USER_ALREADY_RESOLVED' })
  await show(asked(), { onRespond, latestUserReplyAt: Date.now() })
  await button('Answer anyway').click()
  const hills = page.getByRole('radio', { name: 'Hills' })
  await hills.click()
  await hills.click()
  await expect.element(button('Continue')).toBeDisabled()
  await hills.click()
  await button('Continue').click()
  await expect.element(page.getByRole('alert').last()).toHaveTextContent('already handled')
  const answers = [{ questionId: 'place', selectedOptionIds: ['hills'] }]
  expect(onRespond).toHaveBeenCalledExactlyOnceWith(expect.anything(), { answers })
  await expect.element(button('Continue')).toBeEnabled()
})

test('a secret goes out as typed, once, and leaves the card', async () => {
  let finish: (result: { ok: true; name: string; maskedMessages: number }) => void = () => {}
  const onSaveSecret = vi.fn(
    () => new Promise<Parameters<typeof finish>[0]>((done) => (finish = done)),
  )
  const secret = asked({ kind: 'secret', secret: { name: 'API_KEY' } })
  const { container } = await show(secret, { onSaveSecret })
  const field = page.getByLabelText('Secret value')
  await field.fill('  ')
  await expect.element(button('Save securely')).toBeDisabled()
  await field.fill(' s3cret ')
  await button('Save securely').click()
  container.querySelector('form')?.requestSubmit()
  finish({ ok: true, name: 'API_KEY_2', maskedMessages: 1 })
  await expect.element(page.getByText('Saved as API_KEY_2')).toBeVisible()
  expect(onSaveSecret).toHaveBeenCalledExactlyOnceWith(secret, ' s3cret ')
  expect(container.innerHTML).not.toContain('s3cret')
})
