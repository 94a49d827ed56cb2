import { createStore, type Store } from '@/foundation/state/store'
import type { ComposerMode } from '@/talk/composer/composer-props'
import type { HarnessCatalog, HarnessModel } from '../link/harness-records'
import type { OutgoingTurn, PickedImage } from './outbox'

/** What the user is writing; one for all sessions. */
export interface ComputerComposerState {
  mode: ComposerMode
  draft: string
  images: PickedImage[]
  modelId: string
  effort: string
  isPickerOpen: boolean
  /** Whose text is back in the composer. */
  returned: OutgoingTurn | null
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
    returned: null,
  })

/** Gives back what the computer did not take, before anything written since. */
export function putBack(composer: ComputerComposer, turn: OutgoingTurn): void {
  const { content, pickedImages } = turn
  composer.set(({ draft, images }) => ({
    mode: 'edit',
    draft: draft.trim() ? `${content}\n${draft}` : content,
    images: [...pickedImages, ...images],
    returned: turn,
  }))
}

/** It was on its way when the user took it back, and has arrived. What was added since stays. */
export function forgetReturned(composer: ComputerComposer, intentId: string): void {
  composer.set(({ returned, draft, images, mode }) => {
    if (returned?.intentId !== intentId) return {}
    const left = {
      draft: draft === returned.content ? '' : draft,
      images: images.filter((image) => !returned.pickedImages.includes(image)),
    }
    const isEmpty = !left.draft && left.images.length === 0
    return { ...left, returned: null, mode: isEmpty ? 'idle' : mode }
  })
}

/**
 * A turn that waits in the computer's queue keeps its id, whatever its text is now. One that the
 * computer may have taken already keeps it only as it was: another text would get the old answer.
 */
export function intentIdFor(
  { returned }: Pick<ComputerComposerState, 'returned'>,
  turn: Pick<OutgoingTurn, 'sessionId' | 'content' | 'pickedImages'>,
): string {
  const isSame =
    returned?.content === turn.content &&
    returned.pickedImages.length === turn.pickedImages.length &&
    returned.pickedImages.every((image, index) => image === turn.pickedImages[index])
  const isKept = returned?.sessionId === turn.sessionId && (!returned.isUnsure || isSame)
  return isKept ? returned.intentId : crypto.randomUUID()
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
