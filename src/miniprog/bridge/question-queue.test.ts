/*
 * Checks the order and the ownership of questions by reading what the store shows between the
 * steps. Requests are compared by identity, so the tests answer with the very object that was
 * asked.
 */
import { expect, test } from 'vitest'
import { type MiniprogDialogRequest, QuestionQueue } from './question-queue'

const confirm = (text: string): MiniprogDialogRequest => ({ kind: 'confirm', text })
const folder: MiniprogDialogRequest = { kind: 'grant', path: 'Journal', access: 'write' }

function openQueue() {
  const queue = new QuestionQueue()
  return { queue, shown: () => queue.store.get().shown }
}

test('an answer counts for the question that it was made for, and never for the next one', async () => {
  const { queue, shown } = openQueue()
  const again = confirm('Play again?')
  const page = {}
  const answers = [queue.ask(again, page), queue.ask(folder, page)]
  queue.answer(again, true)
  // The folder question is first by now, so this second tap on the old one must change nothing.
  queue.answer(again, true)
  expect(shown()).toBe(folder)
  queue.answer(folder, false)
  expect(await Promise.all(answers)).toEqual([true, false])
  expect(shown()).toBeNull()
})

test('questions wait while the user is busy, and go with the page that asked', async () => {
  const { queue, shown } = openQueue()
  const [first, second] = [{}, {}]
  queue.hold(true)
  const gone = queue.ask(folder, first)
  const kept = queue.ask(confirm('Sure?'), second)
  expect(shown()).toBeNull()
  // Withdrawn while held and never shown, the first page's question still has to resolve, to
  // undefined, or its caller would wait forever.
  queue.withdraw(first)
  queue.hold(false)
  const question = shown()
  expect(question).toEqual(confirm('Sure?'))
  if (question) queue.answer(question, true)
  expect(await Promise.all([gone, kept])).toEqual([undefined, true])
})
