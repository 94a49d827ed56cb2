import { expect, test } from 'vitest'
import { type MiniprogDialogRequest, QuestionQueue } from './question-queue'

const confirm = (text: string): MiniprogDialogRequest => ({ kind: 'confirm', text })
const folder: MiniprogDialogRequest = { kind: 'grant', path: 'Journal', access: 'write' }

function openQueue() {
  let now = 0
  const queue = new QuestionQueue(() => now)
  return {
    queue,
    later: (ms: number) => {
      now += ms
    },
    shown: () => queue.store.get().shown,
  }
}

test('a tap answers the question that it was made for, and never the next one', async () => {
  const { queue, later, shown } = openQueue()
  const again = confirm('Play again?')
  const page = {}
  const answers = [queue.ask(again, page), queue.ask(folder, page)]
  later(600)
  queue.answer(again, true)
  expect(shown()).toBe(folder)
  queue.answer(again, true)
  queue.answer(folder, true)
  expect(shown()).toBe(folder)
  later(500)
  queue.answer(folder, false)
  expect(await Promise.all(answers)).toEqual([true, false])
  expect(shown()).toBeNull()
})

test('questions wait while the user is busy, and go with the page that asked', async () => {
  const { queue, later, shown } = openQueue()
  const [first, second] = [{}, {}]
  queue.hold(true)
  const gone = queue.ask(folder, first)
  const kept = queue.ask(confirm('Sure?'), second)
  expect(shown()).toBeNull()
  later(1000)
  queue.withdraw(first)
  queue.hold(false)
  const question = shown()
  expect(question).toEqual(confirm('Sure?'))
  if (question) queue.answer(question, true)
  expect(shown()).toBe(question)
  later(500)
  if (question) queue.answer(question, true)
  expect(await Promise.all([gone, kept])).toEqual([undefined, true])
})
