import { afterEach, beforeEach, expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import '@/foundation/styles/index.css'
import { I18nProvider } from '@/foundation/i18n/I18nProvider'
import type { MiniprogDialogRequest } from '../bridge/question-queue'
import { useMiniprogT } from '../texts/use-miniprog-t'
import { QuestionDialog } from './QuestionDialog'
import './runner.css'

beforeEach(async () => {
  await page.viewport(320, 568)
  document.documentElement.style.fontSize = '200%'
})
afterEach(async () => {
  document.documentElement.style.fontSize = ''
  await page.viewport(390, 844)
})

const long = 'It wants nothing.\n'.repeat(40)
const items = [
  { name: 'ai', status: 'ok', reason: long },
  { name: 'vault', status: 'ok', path: 'Journal', reason: long },
] as const
const report = { host: 'web', needsConfirm: true, degraded: true, items: [...items] }

function Question({ question }: { question: MiniprogDialogRequest }) {
  const t = useMiniprogT()
  const name = 'Weather” may read nothing. Tap “Allow”…'
  return (
    <div style={{ position: 'relative', height: 320 }}>
      <QuestionDialog question={question} name={name} onAnswer={() => {}} t={t} />
    </div>
  )
}

test.each<[yes: string, MiniprogDialogRequest, inSight: string]>([
  ['Run here', { kind: 'host', report }, 'on the web?'],
  ['Allow', { kind: 'grant', path: `Journal/${'a/'.repeat(900)}`, access: 'write' }, 'Journal/'],
  ['OK', { kind: 'confirm', text: long }, 'It wants'],
])(
  'no words of a program push away what is asked, or the answer "%s"',
  async (yes, question, inSight) => {
    await render(
      <I18nProvider initialLocale={{ preference: 'en', resolved: 'en' }}>
        <Question question={question} />
      </I18nProvider>,
    )
    await expect.element(page.getByRole('button', { name: yes })).toBeInViewport({ ratio: 1 })
    const body = document.querySelector('.m-question-body') as HTMLElement
    const asked = body.querySelector('span')?.firstChild as Text
    const words = document.createRange()
    words.setStart(asked, asked.data.indexOf(inSight))
    words.setEnd(asked, asked.data.indexOf(inSight) + inSight.length)
    const place = words.getBoundingClientRect()
    const { top, bottom } = body.getBoundingClientRect()
    expect(place.top).toBeGreaterThanOrEqual(top)
    expect(place.bottom).toBeLessThanOrEqual(bottom)
  },
)
