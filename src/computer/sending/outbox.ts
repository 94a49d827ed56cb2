import type { Store } from '@/foundation/state/store'
import type { HarnessImageRef, HarnessSubmitInput } from '../link/harness-records'

/** An image that the user has picked, on its way to the server. */
export interface PickedImage {
  localId: string
  mimeType: string
  /** Empty until it is read. */
  base64: string
  fileName: string
  previewUrl: string
  status: 'reading' | 'uploading' | 'ready' | 'error'
  /** From 0 to 100. */
  progress: number
  uploaded?: HarnessImageRef
  error?: string
}

/** What the user has sent and the computer has not taken yet. */
export interface OutgoingTurn extends HarnessSubmitInput {
  intentId: string
  hostDeviceId: string
  /** By which the user knows the task, once it is gone. */
  taskTitle?: string
  /** As they were picked. */
  pickedImages: PickedImage[]
  /** Under which sign-in it was written. */
  signedInAt?: string
  /** Why it waits; absent while it is on its way. */
  note?: string
  /**
   * It was refused, or the user has signed out since: it goes out only when they send it once more.
   */
  waitsForUser?: true
  /** No answer came: nobody knows yet whether the computer has it. */
  isUnsure?: true
}

/** Whatever keeps it. */
interface Outbox {
  store: Store<{ outbox: OutgoingTurn[] }>
}

export const findInOutbox = ({ store }: Outbox, intentId: string): OutgoingTurn | undefined =>
  store.get().outbox.find((turn) => turn.intentId === intentId)

/** Not while it is on its way: the computer may take it at any moment. */
export const mayTakeBack = ({ note, isUnsure }: OutgoingTurn): boolean =>
  note !== undefined || isUnsure === true

/** Whether something that the user wrote in a task is on its way, or will go out by itself. */
export const isSendingIn = (outbox: readonly OutgoingTurn[], sessionId?: string | null): boolean =>
  outbox.some((turn) => turn.sessionId === sessionId && !turn.waitsForUser)

export function putIntoOutbox({ store }: Outbox, turn: OutgoingTurn): void {
  store.set(({ outbox }) => ({
    outbox: [...outbox.filter(({ intentId }) => intentId !== turn.intentId), turn],
  }))
}

/** Gives what was there. */
export function takeFromOutbox(core: Outbox, intentId: string): OutgoingTurn | undefined {
  const turn = findInOutbox(core, intentId)
  if (turn) core.store.set(({ outbox }) => ({ outbox: outbox.filter((known) => known !== turn) }))
  return turn
}

export function changeInOutbox(
  { store }: Outbox,
  intentId: string,
  changes: Partial<Pick<OutgoingTurn, 'note' | 'waitsForUser' | 'isUnsure' | 'pickedImages'>>,
): void {
  store.set(({ outbox }) => ({
    outbox: outbox.map((turn) => (turn.intentId === intentId ? { ...turn, ...changes } : turn)),
  }))
}

/** Their previews are no longer shown. */
export function releaseImages(images: readonly PickedImage[]): void {
  for (const { previewUrl } of images) URL.revokeObjectURL(previewUrl)
}
