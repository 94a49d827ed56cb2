import { createStore, type Store } from '@/foundation/state/store'
import type { ComposerMode } from '@/talk/composer/composer-props'
import { appendLine } from '@/talk/composer/composer-state'
import type { HarnessCatalog, HarnessModel } from '../link/harness-records'
import type { OutgoingTurn, PickedImage } from './outbox'

/** What the user is writing; one for all sessions. */
interface ComputerComposerState {
  mode: ComposerMode
  draft: string
  images: PickedImage[]
  modelId: string
  effort: string
  isPickerOpen: boolean
  /** Whose texts are back in the composer, the last one first. */
  returned: OutgoingTurn[]
}

export type ComputerComposer = Store<ComputerComposerState>

export const createComputerComposer = (): ComputerComposer =>
  createStore<ComputerComposerState>({
    mode: 'idle',
    draft: '',
    images: [],
    modelId: '',
    effort: '',
    isPickerOpen: false,
    returned: [],
  })

/** Gives back what the computer did not take, before anything written since. */
export function putBack(composer: ComputerComposer, turn: OutgoingTurn): void {
  const { content, pickedImages } = turn
  composer.set(({ draft, images, returned }) => ({
    mode: 'edit',
    draft: appendLine(content, draft),
    images: [...pickedImages, ...images],
    returned: [turn, ...returned],
  }))
}

/** It was on its way when the user took it back, and has arrived. What was added since stays. */
export function forgetReturned(composer: ComputerComposer, intentId: string): void {
  composer.set(({ returned, draft, images, mode }) => {
    const turn = returned.find((one) => one.intentId === intentId)
    if (!turn) return {}
    const left = {
      draft: withoutLines(draft, turn.content),
      images: images.filter((image) => !turn.pickedImages.includes(image)),
    }
    const isEmpty = !left.draft && left.images.length === 0
    return {
      ...left,
      returned: returned.filter((one) => one !== turn),
      mode: isEmpty ? 'idle' : mode,
    }
  })
}

/** The text as it is, unless these lines still stand in it. */
function withoutLines(text: string, lines: string): string {
  const start = `\n${text}\n`.indexOf(`\n${lines}\n`)
  if (!lines || start < 0) return text
  const rest = [text.slice(0, Math.max(0, start - 1)), text.slice(start + lines.length + 1)]
  return rest.filter(Boolean).join('\n')
}

/**
 * A turn that waits in the computer's queue keeps its id, whatever its text is now. One that the
 * computer may have taken already keeps it only as it was: another text would get the old answer.
 */
export function intentIdFor(
  { returned: [last] }: Pick<ComputerComposerState, 'returned'>,
  turn: Pick<OutgoingTurn, 'sessionId' | 'content' | 'pickedImages'>,
): string {
  const isSame =
    last?.content === turn.content &&
    last.pickedImages.length === turn.pickedImages.length &&
    last.pickedImages.every((image, index) => image === turn.pickedImages[index])
  const isKept = last?.sessionId === turn.sessionId && (!last.isUnsure || isSame)
  return isKept ? last.intentId : crypto.randomUUID()
}

export const isModel =
  (wanted: string) =>
  ({ id, modelId }: HarnessModel): boolean =>
    id === wanted || (modelId !== undefined && modelId === wanted)

export const currentModel = ({ models }: HarnessCatalog, chosenId: string) =>
  models.find(isModel(chosenId)) ?? models[0]

/** The chosen model where this computer has it, else the one it prefers; with an effort it offers. */
export function modelChoice(
  catalog: HarnessCatalog,
  { modelId: chosenId, effort }: Pick<ComputerComposerState, 'modelId' | 'effort'>,
): Pick<ComputerComposerState, 'modelId' | 'effort'> {
  const { models, defaultMainModelId } = catalog
  const modelId = models.find(isModel(chosenId))?.id ?? defaultMainModelId ?? models[0]?.id ?? ''
  const { reasoningEfforts = [], defaultReasoningEffort = '' } =
    currentModel(catalog, modelId) ?? {}
  const isOffered = !effort || reasoningEfforts.includes(effort)
  return { modelId, effort: isOffered ? effort : defaultReasoningEffort }
}
