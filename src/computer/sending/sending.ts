import { takeTurns } from '@/foundation/async/take-turns'
import type { Translate } from '@/foundation/i18n/translate'
import { COMPUTER_TEXTS } from '../computer-texts'
import { cachedSentImage, loadSentImage } from '../files/sent-images'
import { isRefusal } from '../link/harness-errors'
import type { HarnessImageRef, HarnessSubmitInput } from '../link/harness-records'
import { type ComputerCore, isOffline } from '../screen/computer-core'
import { currentTurnId } from '../session/reply-state'
import { currentModel, intentIdFor, isModel } from './composer-state'
import { giveBack } from './give-back'
import {
  changeInOutbox,
  findInOutbox,
  type OutgoingTurn,
  type PickedImage,
  putIntoOutbox,
  releaseImages,
  takeFromOutbox,
} from './outbox'

interface TurnToSend
  extends Pick<HarnessSubmitInput, 'rewindFromMessageId' | 'continueAssistantMessageId'> {
  /** An edit removes messages: with these the user was asked. */
  expectedRevision?: number
  content: string
  pickedImages?: PickedImage[]
}

/** How long a message that got no answer waits for its next try. */
const RETRY_MS = 1000

/** What the user can have sent; `followAnswers` sees to what becomes of it. */
export function createSending(core: ComputerCore, t: () => Translate) {
  const { client, composer, harness, store } = core
  const lines = new Map<string, ReturnType<typeof takeTurns>>()

  /** Nothing overtakes what was written before it in the same task. */
  function inLine(sessionId: string, deliver: () => Promise<void>): Promise<void> {
    const line = lines.get(sessionId) ?? takeTurns(1)
    lines.set(sessionId, line)
    return line(deliver)
  }

  /** What goes to the computer; null where it can't, and then the screen tells why. */
  function prepare(turn: TurnToSend, { view, catalog } = store.get()): OutgoingTurn | null {
    if (!view || !catalog) return null
    if (isOffline(store.get())) {
      store.set({ isOfflineSheetOpen: true })
      return null
    }
    const { pickedImages = [], rewindFromMessageId, continueAssistantMessageId } = turn
    const content = turn.content.trim()
    if (!content && !continueAssistantMessageId && pickedImages.length === 0) return null
    const { modelId, effort } = composer.get()
    const model = catalog.models.find(isModel(modelId))
    const errorText = refusalOf(pickedImages, model?.supportsVision)
    if (errorText) {
      store.set({ errorText })
      return null
    }

    const offered = currentModel(catalog, modelId)?.reasoningEfforts ?? []
    const reasoningEffort = offered.includes(effort) ? effort : model?.defaultReasoningEffort
    const { id: sessionId, freeChat, title: taskTitle } = view.session
    const images = pickedImages.flatMap(({ uploaded }) => uploaded ?? [])
    return {
      intentId: crypto.randomUUID(),
      hostDeviceId: catalog.hostDeviceId,
      taskTitle,
      sessionId,
      expectedRevision: turn.expectedRevision ?? view.revision,
      content,
      ...(modelId && { modelId }),
      ...(reasoningEffort && { reasoningEffort }),
      ...(rewindFromMessageId && { rewindFromMessageId }),
      ...(continueAssistantMessageId && { continueAssistantMessageId }),
      ...(!freeChat && view.activeTurn && { blockedByTurnId: view.activeTurn.turnId }),
      ...(images.length > 0 && { images }),
      pickedImages,
      signedInAt: client.getAuthStateSync().signedInAt,
    }
  }

  async function send(outgoing: OutgoingTurn): Promise<void> {
    store.set({
      errorText: null,
      failure: null,
      wasStopped: false,
      ...(outgoing.rewindFromMessageId && { edit: null }),
    })
    putIntoOutbox(core, outgoing)
    await inLine(outgoing.sessionId, () => deliver(outgoing))
  }

  /** Why these images can't go out. */
  function refusalOf(images: PickedImage[], supportsVision?: boolean): string | null {
    if (images.some(({ status }) => status === 'reading' || status === 'uploading')) {
      return COMPUTER_TEXTS.imagesUploading
    }
    if (images.some(({ uploaded }) => !uploaded)) return COMPUTER_TEXTS.imagesFailed
    if (images.length > 0 && supportsVision === false) return COMPUTER_TEXTS.noVision
    const max = client.getChatMaxImages()
    return images.length > max ? t()('chat.images_too_many', { max }) : null
  }

  /**
   * Without an answer nobody knows whether the computer has the message. It goes out again under the
   * same id, of which a computer takes only one, until there is an answer or the user takes it back.
   */
  async function deliver(turn: OutgoingTurn): Promise<void> {
    const { intentId, hostDeviceId } = turn
    while (findInOutbox(core, intentId)) {
      try {
        await harness.submit(inputOf(turn), hostDeviceId)
        return
      } catch (error) {
        // `followAnswers` has heard of it, too, and given it back.
        if (isRefusal(error)) return
        changeInOutbox(core, intentId, { isUnsure: true })
        await beforeNextTry(hostDeviceId)
      }
    }
  }

  /**
   * As soon as the computer is bound again; a while later where it is all the time. A try that begins
   * without it would wait for it out of reach, and go out though the user has taken it back meanwhile.
   */
  async function beforeNextTry(computerId: string): Promise<void> {
    const isBound = () => harness.isLive() && harness.getBoundDeviceId() === computerId
    if (isBound()) await new Promise((resolve) => setTimeout(resolve, RETRY_MS))
    if (isBound()) return
    await new Promise<void>((resolve) => {
      const stop = harness.subscribe({
        catalog({ hostDeviceId }) {
          if (hostDeviceId !== computerId) return
          stop()
          resolve()
        },
      })
    })
  }

  /** Whoever edits a message that an earlier page has queued must not lose its images. */
  async function bringBackImages({ intentId, images = [] }: OutgoingTurn): Promise<void> {
    await Promise.all(images.map(({ ref }) => loadSentImage(ref)))
    changeInOutbox(core, intentId, { pickedImages: images.map(sentBefore) })
  }

  return {
    /** Leaves what stands in the composer as it is. A message that is written anew keeps its images. */
    async submitComputerTurn(turn: TurnToSend): Promise<void> {
      const messages = store.get().view?.messages
      const rewritten = messages?.find(({ id }) => id === turn.rewindFromMessageId)
      const outgoing = prepare({ ...turn, pickedImages: rewritten?.images?.map(sentBefore) })
      if (outgoing) await send(outgoing)
    },

    async sendDraft(): Promise<void> {
      const { draft: content, images: pickedImages } = composer.get()
      const outgoing = prepare({ content, pickedImages })
      if (!outgoing) return
      const intentId = intentIdFor(composer.get(), outgoing)
      composer.set({ draft: '', images: [], returned: [], mode: 'idle' })
      await send({ ...outgoing, intentId })
    },

    /**
     * The photos go along; what was typed stays. It belongs to the session that is open now, though its
     * last words come a moment later. Says false when it can't be sent.
     */
    async sendSpoken(spoken: Promise<string>): Promise<boolean> {
      const open = store.get()
      const content = await spoken
      if (!content) return true
      const { images: pickedImages, mode } = composer.get()
      const isStillOpen = store.get().view?.session.id === open.view?.session.id
      const outgoing = prepare({ content, pickedImages }, isStillOpen ? store.get() : open)
      if (!outgoing) return false
      // Who goes on to write keeps the field.
      composer.set({ images: [], mode: mode === 'edit' ? mode : 'idle' })
      await send(outgoing)
      return true
    },

    /**
     * What an earlier page has left goes out as soon as its computer is there, unless it waits for the
     * user.
     */
    queueAgain(turns: OutgoingTurn[]) {
      const { signedInAt } = client.getAuthStateSync()
      for (const left of turns) {
        const turn = afterStart(left, signedInAt)
        putIntoOutbox(core, turn)
        void bringBackImages(turn)
        if (!turn.waitsForUser) harness.queueIntent(inputOf(turn), turn.hostDeviceId)
      }
    },
    cancelQueued({ intentId, pickedImages }: OutgoingTurn) {
      releaseImages(pickedImages)
      harness.dropIntent(intentId)
      takeFromOutbox(core, intentId)
    },
    editQueued({ intentId }: OutgoingTurn) {
      const isUnderWay = harness.holdIntent(intentId, true)
      if (isUnderWay) changeInOutbox(core, intentId, { isUnsure: true })
      giveBack(core, intentId)
    },

    /** Holds also while the line is down: the reply would go on and cost credits. */
    async stop() {
      const { view, openSessionId: sessionId, catalog } = store.get()
      if (!view || !sessionId || !catalog) return
      store.set({ wasStopped: true })
      const turnId = currentTurnId(view)
      const stillRuns = () => {
        const session = harness.getCatalog()?.sessions.find(({ id }) => id === sessionId)
        return turnId !== undefined && session?.occupancy.turnId === turnId
      }
      do {
        const error = await harness
          .cancel(sessionId, turnId ?? sessionId)
          .catch((failure) => failure)
        if (!error || isRefusal(error)) return
        await beforeNextTry(catalog.hostDeviceId)
      } while (stillRuns())
    },
  }
}

export type Sending = ReturnType<typeof createSending>

const sentBefore = (uploaded: HarnessImageRef): PickedImage => ({
  localId: uploaded.id,
  mimeType: uploaded.mimeType,
  base64: '',
  fileName: uploaded.fileName ?? 'image',
  previewUrl: cachedSentImage(uploaded.ref) ?? '',
  status: 'ready',
  progress: 100,
  uploaded,
})

/** What the computer gets of it. */
function inputOf(turn: OutgoingTurn): HarnessSubmitInput & { intentId: string } {
  const {
    hostDeviceId,
    taskTitle,
    pickedImages,
    signedInAt,
    note,
    waitsForUser,
    isUnsure,
    ...input
  } = turn
  return input
}

function afterStart(turn: OutgoingTurn, signedInAt?: string): OutgoingTurn {
  const { harnessBusy, sessionBusy, signedOut } = COMPUTER_TEXTS
  // An earlier release knew what was refused only by its note.
  const isRefused = turn.note && turn.note !== harnessBusy && turn.note !== sessionBusy
  if (turn.waitsForUser || isRefused) return { ...turn, waitsForUser: true }
  return {
    ...turn,
    // The app may have ended amid a try.
    isUnsure: true,
    // What another sign-in has left may be long out of date.
    ...(turn.signedInAt !== signedInAt && { waitsForUser: true, note: signedOut }),
  }
}
