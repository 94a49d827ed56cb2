import type { AskUserAnswer, AskUserQuestion } from '@/foundation/records/chat-records'

/** What the user has chosen and typed so far, by question. */
export interface AskChoices {
  selected: Readonly<Record<string, readonly string[]>>
  others: Readonly<Record<string, string>>
}

export const NO_CHOICES: AskChoices = { selected: {}, others: {} }

/** Pressing a chosen option takes it back. */
export function pressOption(
  { selected, others }: AskChoices,
  { id, allowMultiple }: AskUserQuestion,
  optionId: string,
): AskChoices {
  const before = selected[id] ?? []
  const rest = allowMultiple ? before.filter((other) => other !== optionId) : []
  const next = before.includes(optionId) ? rest : [...rest, optionId]
  return { selected: { ...selected, [id]: next }, others }
}

/** One answer per question, or null while one has none. */
export function answersOf(
  questions: readonly AskUserQuestion[],
  { selected, others }: AskChoices,
): AskUserAnswer[] | null {
  const answers = questions.map(({ id, allowOther }): AskUserAnswer => {
    const otherText = allowOther ? others[id]?.trim() : undefined
    return {
      questionId: id,
      selectedOptionIds: [...(selected[id] ?? [])],
      ...(otherText && { otherText }),
    }
  })
  const isComplete = answers.every(
    ({ selectedOptionIds, otherText }) => selectedOptionIds.length > 0 || otherText,
  )
  return isComplete ? answers : null
}
