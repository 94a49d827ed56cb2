const LETTERS_PER_TOKEN = 3.5
const LEAST = 0.5

/** What an answer costs: about a credit for a thousand tokens of question and answer. */
export function creditsFor(question: string, answer: string): number {
  const letters = question.length + answer.length
  return Math.max(LEAST, Math.round(letters / LETTERS_PER_TOKEN / 100) / 10)
}
