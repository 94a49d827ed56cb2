import { expect, test } from 'vitest'
import type { AskUserQuestion } from '@/foundation/records/chat-records'
import { type AskChoices, answersOf, NO_CHOICES, pressOption } from './ask-choices'

const question = (id: string, more: Partial<AskUserQuestion> = {}): AskUserQuestion => ({
  id,
  prompt: id,
  options: [],
  allowMultiple: false,
  allowOther: false,
  ...more,
})

const pressed = (asked: AskUserQuestion, ...optionIds: string[]) =>
  optionIds.reduce((choices, id) => pressOption(choices, asked, id), NO_CHOICES).selected[asked.id]

test.each([
  [false, ['a', 'b'], ['b']],
  [false, ['a', 'a'], []],
  [true, ['a', 'b', 'a'], ['b']],
])('several allowed %s: pressing %j leaves %j', (allowMultiple, options, left) => {
  expect(pressed(question('q', { allowMultiple }), ...options)).toEqual(left)
})

test('every question needs an option or, where allowed, an own answer', () => {
  const questions = [question('place'), question('time', { allowOther: true })]
  const choices = (others: AskChoices['others']) => ({ selected: { place: ['sea'] }, others })
  expect(answersOf(questions, choices({}))).toBeNull()
  expect(answersOf(questions, choices({ time: '  ' }))).toBeNull()
  expect(answersOf(questions, choices({ time: ' at noon ', place: 'unasked' }))).toEqual([
    { questionId: 'place', selectedOptionIds: ['sea'] },
    { questionId: 'time', selectedOptionIds: [], otherText: 'at noon' },
  ])
})
