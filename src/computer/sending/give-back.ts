import type { SentWords } from '@/client/cloud-turn/failed-sends'
import { alertUser } from '@/foundation/ask'
import type { Translate } from '@/foundation/i18n/translate'
import { appendLine } from '@/talk/composer/composer-state'
import type { KeptWords } from '@/talk/composer/kept-words'
import type { ComputerCore } from '../screen/computer-core'
import { type ComputerComposer, putBack } from './composer-state'
import { mayTakeBack, takeFromOutbox } from './outbox'

/** Words that the computer doesn't take stand where the user can go on with them. */

type Written = Pick<ComputerCore, 'store' | 'composer'>

const goOnInComposer = (composer: ComputerComposer, text: string) =>
  composer.set(({ draft }) => ({ draft: appendLine(draft, text), mode: 'edit' }))

/** Lets the user write a message of the open task anew. */
export function giveBack({ store, composer }: Written, intentId: string): void {
  const turn = takeFromOutbox({ store }, intentId)
  if (!turn || turn.continueAssistantMessageId) return
  const { rewindFromMessageId: messageId, content: text } = turn
  if (!messageId) putBack(composer, turn)
  // The user may be writing another one anew by now.
  else if (store.get().edit) goOnInComposer(composer, text)
  else store.set({ edit: { messageId, text, isBack: true } })
}

/** An edit that came back must outlive its form, whatever ends that. Returns how to stop. */
export function keepReturnedEdit({ store, composer }: Written, words: KeptWords): () => void {
  let kept: SentWords | undefined
  // The form of the last run is gone.
  void words.returnLeftOver(async () => false)
  const stop = store.subscribe(() => {
    const { edit } = store.get()
    const text = edit?.isBack && edit.text
    if (text && kept) kept.text = text
    else if (text) {
      kept = { text, sentAt: new Date().toISOString() }
      void words.send(kept, composer.get().draft)
    } else if (kept) {
      words.forget(kept)
      kept = undefined
    }
  })
  return () => {
    stop()
    if (kept) words.giveBack(kept.text, [], kept)
  }
}

/** Somebody else may take back the message that the user is writing anew. */
function rescueEdit({ store, composer }: Written): void {
  const { edit, view } = store.get()
  if (!edit || !view || view.messages.some(({ id }) => id === edit.messageId)) return
  store.set({ edit: null })
  // It was on its way when the user took it back, and has arrived.
  const asked = view.messages.findLast(({ role }) => role === 'user')
  if (asked?.content !== edit.text.trim()) goOnInComposer(composer, edit.text)
}

/** A task may be deleted at the computer: nobody could open it any more to see what waits there. */
function rescueFromGoneTasks({ store, composer, harness }: ComputerCore, t: Translate): void {
  const { outbox, openSessionId } = store.get()
  // Asked with every frame of a reply.
  if (outbox.length === 0) return
  const catalog = harness.getCatalog()
  const computerId = harness.getBoundDeviceId()
  // Without the computer, its list may be out of date.
  if (!catalog || catalog.hostDeviceId !== computerId) return
  const there = new Set([openSessionId, ...catalog.sessions.map(({ id }) => id)])
  const gone = outbox.filter(
    (turn) =>
      turn.hostDeviceId === computerId &&
      !there.has(turn.sessionId) &&
      mayTakeBack(turn) &&
      // After a start they come a moment later.
      turn.pickedImages.length === (turn.images?.length ?? 0),
  )
  if (gone.length === 0) return

  const unsent = gone.filter(({ content, images }) => content || images)
  // First, for a phone may end the app while the alert stands: then all of it is still here.
  for (const title of new Set(unsent.map(({ taskTitle }) => taskTitle || t('chat.untitled')))) {
    void alertUser(t('chat.deleted_elsewhere', { title }))
  }
  composer.set(({ draft, images }) => ({
    draft: unsent.reduce((text, { content }) => appendLine(text, content), draft),
    images: [...images, ...unsent.flatMap(({ pickedImages }) => pickedImages)],
  }))
  store.set(({ outbox }) => ({ outbox: outbox.filter((turn) => !gone.includes(turn)) }))
  for (const { intentId } of gone) harness.dropIntent(intentId)
}

/** Keeps what the user was writing to a message, or in a task, that is gone. Returns how to stop. */
export function rescueWords(core: ComputerCore, t: () => Translate): () => void {
  return core.store.subscribe(() => {
    rescueEdit(core)
    rescueFromGoneTasks(core, t())
  })
}
