import { type CompletionRequest, textOf } from './completion'

const LETTERS_PER_TOKEN = 3.5
const LEAST = 0.5

/** What an answer costs: about a credit for a thousand tokens of question and answer. */
export function creditsFor({ messages }: CompletionRequest, answer: string): number {
  const question = messages.findLast(({ role }) => role === 'user')
  const letters = (question ? textOf(question).length : 0) + answer.length
  return Math.max(LEAST, Math.round(letters / LETTERS_PER_TOKEN / 100) / 10)
}
