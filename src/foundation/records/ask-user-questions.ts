import { asText, isRecord, nonEmptyTrimmed } from '../values/json-values'
import {
  idText,
  listOf,
  nonEmptyText,
  onlyTrue,
  orElse,
  recordReader,
  timeText,
} from '../values/record-reader'
import type {
  AskUserAnswer,
  AskUserOption,
  AskUserQuestion,
  AskUserRequest,
  DesktopHandoff,
} from './chat-records'

/** The codes with which an answer is refused. */
export const ASK_USER_ERROR_CODES = {
  NOT_FOUND: 'ASK_USER_NOT_FOUND',
  ALREADY_RESOLVED: 'ASK_USER_ALREADY_RESOLVED',
  EXPIRED: 'ASK_USER_EXPIRED',
  NO_ANSWERS: 'ASK_USER_NO_ANSWERS',
} as const

/** The question and its two options that answer a desktop hand-off. */
export const HANDOFF_QUESTION_ID = 'handoff'
export const HANDOFF_COMPLETED = 'completed'
export const HANDOFF_DECLINED = 'declined'

const MAX_QUESTIONS = 8
const MIN_OPTIONS = 2
const MAX_OPTIONS = 6

function parseOption(value: unknown, number: number, question: string): AskUserOption {
  if (!isRecord(value)) throw new Error(`${question} option ${number} is invalid.`)
  const id = nonEmptyTrimmed(value.id) ?? `opt${number}`
  const label = nonEmptyTrimmed(value.label)
  if (!label) throw new Error(`${question} option "${id}" needs a label.`)
  const description = nonEmptyTrimmed(value.description)
  return description ? { id, label, description } : { id, label }
}

function parseQuestion(value: unknown, number: number): AskUserQuestion {
  if (!isRecord(value)) throw new Error(`ask.user question ${number} is invalid.`)
  const id = nonEmptyTrimmed(value.id) ?? `q${number}`
  const name = `ask.user question "${id}"`
  const prompt = nonEmptyTrimmed(value.prompt)
  if (!prompt) throw new Error(`${name} needs a prompt.`)
  const options = Array.isArray(value.options) ? value.options : []
  if (options.length < MIN_OPTIONS) throw new Error(`${name} needs at least 2 options.`)
  if (options.length > MAX_OPTIONS) throw new Error(`${name} supports at most 6 options.`)
  return {
    id,
    prompt,
    options: options.map((option, index) => parseOption(option, index + 1, name)),
    allowMultiple: value.allowMultiple === true,
    allowOther: value.allowOther === true,
  }
}

/** Checks the arguments of the `ask.user` tool; the model reads the error and tries again. */
export function parseAskUserQuestions(toolArguments: unknown): AskUserQuestion[] {
  if (!isRecord(toolArguments)) {
    throw new Error('ask.user requires an object with a questions array.')
  }
  const questions = Array.isArray(toolArguments.questions) ? toolArguments.questions : []
  if (questions.length === 0) throw new Error('ask.user requires at least one question.')
  if (questions.length > MAX_QUESTIONS) {
    throw new Error('ask.user supports at most 8 questions per call.')
  }
  return questions.map((question, index) => parseQuestion(question, index + 1))
}

const readOption = recordReader<AskUserOption>(
  { id: nonEmptyText, label: nonEmptyText },
  { description: asText },
)

export const readAskQuestions = listOf(
  recordReader<AskUserQuestion>(
    {
      id: nonEmptyText,
      prompt: orElse(asText, ''),
      options: orElse(listOf(readOption), []),
      allowMultiple: (value) => value === true,
      allowOther: (value) => value === true,
    },
    {},
  ),
)

export const readAskAnswer = recordReader<AskUserAnswer>(
  { questionId: nonEmptyText, selectedOptionIds: orElse(listOf(asText), []) },
  { otherText: asText },
)

const readHandoff = recordReader<DesktopHandoff>(
  { reason: orElse(asText, ''), screenId: idText, expiresAt: orElse(timeText, '') },
  { instructions: asText },
)

/** Of a server's questions only the id is certain. */
export type ReceivedAskRequest = Partial<AskUserRequest> & { id: string }

export const readAskRequest = recordReader<ReceivedAskRequest>(
  { id: nonEmptyText },
  {
    sessionId: asText,
    questions: readAskQuestions,
    createdAt: asText,
    messageId: asText,
    deferrable: onlyTrue,
    handoff: readHandoff,
  },
)

/** What the card of an answered question shows. What a computer sends may lack options and choices. */
export function summarizeAskAnswers(
  questions: readonly AskUserQuestion[],
  answers: readonly AskUserAnswer[],
): { prompt: string; choice: string }[] {
  return answers.flatMap((answer) => {
    const question = questions.find((candidate) => candidate?.id === answer.questionId)
    if (!question) return []
    const labels = (answer.selectedOptionIds ?? []).map(
      (id) => question.options?.find((option) => option.id === id)?.label,
    )
    const choice = [...labels, answer.otherText].filter(Boolean).join('、')
    return choice ? [{ prompt: question.prompt, choice }] : []
  })
}

/** One line in the chat; it is also what the model reads of the answers in its later replies. */
export const askAnswersLine = (
  questions: readonly AskUserQuestion[],
  answers: readonly AskUserAnswer[],
): string =>
  summarizeAskAnswers(questions, answers)
    .map(({ prompt, choice }) => `${prompt} ${choice}`)
    .join(' · ')

/** The result of the `ask.user` tool as the model reads it. */
export function formatAskAnswersForModel(answers: readonly AskUserAnswer[]): string {
  if (answers.length === 0) return '(no answers)'
  return answers
    .map(({ questionId, selectedOptionIds, otherText }) => {
      const other = otherText?.trim()
      const selected = selectedOptionIds.join(', ') || '(none)'
      return `- ${questionId}: selected=[${selected}]${other ? `; other: ${other}` : ''}`
    })
    .join('\n')
}
