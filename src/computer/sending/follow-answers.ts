import { parseTooManyImagesError } from '@/api/chat/image-limit'
import { errorText } from '@/foundation/async/error-text'
import type { Translate } from '@/foundation/i18n/translate'
import { COMPUTER_TEXTS } from '../computer-texts'
import type { HarnessRequestError } from '../link/harness-errors'
import { type ComputerCore, changeView } from '../screen/computer-core'
import { reopenSession } from '../session/follow-session'
import { insertAcceptedTurn } from '../session/session-view'
import { forgetReturned } from './composer-state'
import { giveBack } from './give-back'
import { changeInOutbox, findInOutbox, releaseImages, takeFromOutbox } from './outbox'

/**
 * Does what the computer's answers to the user's turns ask for, also to those that the link sends again
 * by itself. Returns how to stop.
 */
export function followAnswers(core: ComputerCore, t: () => Translate): () => void {
  const { client, composer, harness, store } = core

  /** The computer says no: the reason stands where the message is, not in another task. */
  function holdBack(intentId: string, errorText: string): void {
    changeInOutbox(core, intentId, { note: errorText, waitsForUser: true, isUnsure: undefined })
    if (findInOutbox(core, intentId)?.sessionId !== store.get().openSessionId) return
    giveBack(core, intentId)
    store.set({ errorText })
  }

  function refusalText(error: HarnessRequestError): string {
    const tooMany = parseTooManyImagesError(error.payload) ?? parseTooManyImagesError(error)
    if (!tooMany) return errorText(error)
    if (tooMany.maxImages) client.setChatMaxImages(tooMany.maxImages)
    return t()('chat.images_too_many', { max: client.getChatMaxImages() })
  }

  return harness.subscribe({
    submit(result, input) {
      const { intentId, sessionId, status, reason } = result
      if (status === 'pending') {
        // The user has taken it back meanwhile.
        if (!findInOutbox(core, intentId)) harness.dropIntent(intentId)
        const { harnessBusy, sessionBusy } = COMPUTER_TEXTS
        const note = reason === 'harness_busy' ? harnessBusy : sessionBusy
        changeInOutbox(core, intentId, { note, isUnsure: undefined })
        return
      }
      if (status === 'conflict') holdBack(intentId, COMPUTER_TEXTS.conflict)
      else {
        releaseImages(takeFromOutbox(core, intentId)?.pickedImages ?? [])
        forgetReturned(composer, intentId)
        if (sessionId === store.get().openSessionId) {
          store.set({ errorText: null, wasStopped: false })
        }
      }
      if (status === 'accepted') {
        changeView(core, sessionId, (view) => insertAcceptedTurn(view, result, input))
      }
      // So that the user sees what has changed.
      void reopenSession(core, sessionId)
    },
    refused: (error, intentId) => holdBack(intentId, refusalText(error)),
    takenLate({ intentId, sessionId }) {
      forgetReturned(composer, intentId)
      void reopenSession(core, sessionId)
    },
  })
}
