import { expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { createStore } from '@/foundation/state/store'
import { QuestionQueue } from '../bridge/question-queue'
import { translateMiniprog } from '../texts/use-miniprog-t'
import type { OpenProgram } from './open-program'
import { PageStage } from './PageStage'
import './runner.css'

test('a page that never says that it is ready can be used all the same', async () => {
  const source = '<button onclick="parent.postMessage(origin, \'*\')">Tap me</button>'
  const load = { token: 't', version: '1', source, isReady: false, isSlow: true }
  const program = {
    session: { store: createStore({ load, bundle: null }) },
    screen: createStore({ tab: 'app' }),
    questions: new QuestionQueue(),
    receive: vi.fn(),
  } as unknown as OpenProgram
  const t = translateMiniprog('en')
  await render(<PageStage program={program} host="web" name="Slow" isHidden={false} t={t} />)
  await expect.element(page.getByText('Still loading…')).toBeVisible()
  await page.frameLocator(page.getByTitle('Slow')).getByRole('button').click()
  // Without an origin, nothing that belongs to the app is within its reach.
  await expect.poll(() => program.receive).toHaveBeenCalledWith('null', expect.anything())
})
