import { expect, test } from 'vitest'
import {
  formatAskAnswersForModel,
  parseAskUserQuestions,
  readAskRequest,
  summarizeAskAnswers,
} from './ask-user-questions'
import type { AskUserAnswer, AskUserQuestion } from './chat-records'

const options = [{ label: 'Yes' }, { label: 'No' }]

test('questions are trimmed and get the ids that the model left out', () => {
  const questions = [
    { id: ' ', prompt: ' Go on? ', options, allowOther: true },
    {
      id: ' color ',
      prompt: 'Which?',
      options: [
        { id: ' r ', label: ' Red ', description: ' warm ' },
        { label: 'Blue', description: ' ' },
      ],
      allowMultiple: 'yes',
    },
  ]
  expect(parseAskUserQuestions({ questions })).toStrictEqual([
    {
      id: 'q1',
      prompt: 'Go on?',
      options: [
        { id: 'opt1', label: 'Yes' },
        { id: 'opt2', label: 'No' },
      ],
      allowMultiple: false,
      allowOther: true,
    },
    {
      id: 'color',
      prompt: 'Which?',
      options: [
        { id: 'r', label: 'Red', description: 'warm' },
        { id: 'opt2', label: 'Blue' },
      ],
      allowMultiple: false,
      allowOther: false,
    },
  ])
})

test.each([
  ['text', 'ask.user requires an object with a questions array.'],
  [{ questions: [] }, 'ask.user requires at least one question.'],
  [{ questions: Array(9).fill({}) }, 'ask.user supports at most 8 questions per call.'],
  [{ questions: [null] }, 'ask.user question 1 is invalid.'],
  [{ questions: [{ prompt: ' ', options }] }, 'ask.user question "q1" needs a prompt.'],
  [
    { questions: [{ prompt: 'A', options: [{}] }] },
    'ask.user question "q1" needs at least 2 options.',
  ],
  [
    { questions: [{ id: 'x', prompt: 'A', options: Array(7).fill({}) }] },
    'ask.user question "x" supports at most 6 options.',
  ],
  [
    { questions: [{ prompt: 'A', options: [options[0], 'No'] }] },
    'ask.user question "q1" option 2 is invalid.',
  ],
  [
    { questions: [{ prompt: 'A', options: [options[0], { label: ' ' }] }] },
    'ask.user question "q1" option "opt2" needs a label.',
  ],
])('the model hears what is wrong with its question: %j', (toolArguments, message) => {
  expect(() => parseAskUserQuestions(toolArguments)).toThrow(new Error(message))
})

test('a summary joins labels and own words, and bears missing options and choices', () => {
  const questions = [
    ...parseAskUserQuestions({ questions: [{ prompt: 'Go on?', options }] }),
    { id: 'bare', prompt: 'Why?' } as AskUserQuestion,
  ]
  const answers = [
    { questionId: 'q1', selectedOptionIds: ['opt2', 'gone', 'opt1'], otherText: 'later' },
    { questionId: 'q1', selectedOptionIds: ['gone'] },
    { questionId: 'unknown', selectedOptionIds: ['opt1'] },
    { questionId: 'bare', selectedOptionIds: ['opt1'], otherText: 'because' },
    { questionId: 'q1', otherText: 'soon' } as AskUserAnswer,
  ]
  expect(summarizeAskAnswers(questions, answers)).toEqual([
    { prompt: 'Go on?', choice: 'No、Yes、later' },
    { prompt: 'Why?', choice: 'because' },
    { prompt: 'Go on?', choice: 'soon' },
  ])
})

test('the model reads one line for each answer', () => {
  expect(formatAskAnswersForModel([])).toBe('(no answers)')
  expect(
    formatAskAnswersForModel([
      { questionId: 'q1', selectedOptionIds: [], otherText: ' ' },
      { questionId: 'q2', selectedOptionIds: ['a', 'b'], otherText: ' more ' },
    ]),
  ).toBe('- q1: selected=[(none)]\n- q2: selected=[a, b]; other: more')
})

test.each([
  [{ screenId: 2, expiresAt: '2027-01-08T08:00:00Z' }, { screenId: '2' }],
  [{ screenId: 'main' }, { screenId: 'main', expiresAt: '' }],
  [{}, undefined],
])('a computer is handed over once its screen is known: %j', (told, handoff) => {
  const request = readAskRequest({ id: 'ask', handoff: told })
  if (handoff) expect(request?.handoff).toMatchObject(handoff)
  else expect(request).toEqual({ id: 'ask' })
})
