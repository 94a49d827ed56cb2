/*
 * Builds one shared core out of the client, the link, the store and the composer, and gives it to
 * the parts that send, pick images and answer prompts. The returned `follow` subscribes the
 * listeners that turn news from the link into state, while `connect` brings the link up; each
 * returns the function that ends it. `now` is called at the moment of use, so a changed language
 * or sign-in counts without building the chat again.
 */
import type { CloudAuth } from '@/api/http/client-headers'
import type { MobileClient } from '@/client/mobile-client'
import { errorText } from '@/foundation/async/error-text'
import type { Translate } from '@/foundation/i18n/translate'
import { createPickedImages } from '../files/picked-images'
import { setSentImageStore } from '../files/sent-images'
import { createWorkspaceFiles } from '../files/workspace-files'
import { HarnessClient } from '../link/harness-client'
import { HarnessRequestError } from '../link/harness-errors'
import { createComputerComposer } from '../sending/composer-state'
import { followAnswers } from '../sending/follow-answers'
import { rescueWords } from '../sending/give-back'
import { createSending } from '../sending/sending'
import { followSession } from '../session/follow-session'
import { bindHost, createComputerSession, openComputerSession } from '../session/open-session'
import { createPrompts } from '../session/prompts'
import {
  type ComputerCore,
  changeView,
  createComputerStore,
  leaveSession,
  pauseLink,
} from './computer-core'
import { followLink } from './follow-link'
import type { LeftOpen } from './left-open'
import { createPasswordQuestion } from './password-question'

/** As of now: who signed in, and the words of the language that the app speaks. */
interface Surroundings {
  auth: CloudAuth
  t: Translate
  onAbandoned: () => void
}

type ChatClient = Pick<
  MobileClient,
  | 'checkAuth'
  | 'getAuthStateSync'
  | 'getServerVersion'
  | 'workspaceFS'
  | 'openWorkspacePresentation'
  | 'getChatMaxImages'
  | 'setChatMaxImages'
>

/** The chats with the agent on the user's computer: all but how they look. */
export function createComputerChat(client: ChatClient, now: () => Surroundings) {
  // Has to exist before the link, which takes `prompt` from it.
  const passwords = createPasswordQuestion()
  const harness = new HarnessClient({
    checkAuth: () => client.checkAuth(),
    serverVersion: () => client.getServerVersion(),
    promptPassword: passwords.prompt,
  })
  const store = createComputerStore()
  const core: ComputerCore = { client, harness, store, composer: createComputerComposer() }
  const t = () => now().t
  const sending = createSending(core, t)
  const files = createWorkspaceFiles(core, client)
  const images = createPickedImages(core, { getAuth: () => now().auth, t })
  setSentImageStore(client.workspaceFS)

  /** Ends early once `isOver`. */
  async function openLink(auth: CloudAuth, isOver = () => false): Promise<void> {
    try {
      await harness.connect(auth)
      // `connect` may settle after its caller has ended it; a late result must not write into the
      // store then.
      if (!isOver()) store.set({ hosts: harness.getHosts() })
    } catch (error) {
      // A refusal for good says what to do; anything else is tried again.
      const isFinal = error instanceof HarnessRequestError
      // A failure of another kind also clears the text, so that an older refusal does not stay on
      // screen.
      if (!isOver()) store.set({ errorText: isFinal ? error.message : null })
    }
  }

  return {
    core,
    passwords,
    sending,
    files,
    images,
    prompts: createPrompts(core),

    /** Follows everything, until the returned function is called. */
    follow() {
      const stops = [
        followLink(core, {
          onPasswordSettled: passwords.settle,
          onAbandoned: () => now().onAbandoned(),
        }),
        followSession(core),
        followAnswers(core, t),
        rescueWords(core, t),
        files.follow(),
      ]
      return () => {
        for (const stop of stops) stop()
        // Resolves a waiting prompt with null, so the link is not left waiting for an answer from
        // a sheet that is gone.
        passwords.cancel()
        images.endUploads()
      }
    },

    /** Keeps the link up until the returned function is called. */
    connect(auth: CloudAuth) {
      let isOver = false
      void openLink(auth, () => isOver)
      return () => {
        // Set before the link is paused, so that an attempt which fails because of the disconnect
        // reports nothing.
        isOver = true
        pauseLink(core)
      }
    },

    /** After a refusal for good, such as that of a third phone, which may be over by now. */
    connectAgain() {
      store.set({ errorText: null })
      void openLink(now().auth)
    },

    giveUp() {
      // `isAbandoned` must be set before the disconnect: the status handler in `followLink` reads
      // it and then neither counts a loss nor calls `onAbandoned` a second time.
      store.set({ isAbandoned: true, losses: 0 })
      harness.disconnect()
      now().onAbandoned()
    },

    bindHost(computerId: string) {
      // A question still open for the former computer is answered with null before another one is
      // bound.
      passwords.cancel()
      return bindHost(core, computerId)
    },
    open: (sessionId: string, title: string) => openComputerSession(core, sessionId, title),
    /** Goes on where the user was before the page was loaded again, as soon as there is a way. */
    async resume({ isOpen, hostId: computerId, sessionId, title = '', outbox }: LeftOpen) {
      // Comes before the check below, so waiting messages are queued again even when no chat is to
      // be reopened.
      sending.queueAgain(outbox)
      if (!isOpen || !computerId) return
      // A title without a session id already counts as being in a chat, even when it is empty,
      // since `computerUiState` only tests it for null.
      if (sessionId) store.set({ openTitle: title })
      // False once the user has left, which sets the title to null, or has opened a session;
      // resuming must not override either.
      const isAwaited = () => store.get().openTitle === title && !store.get().openSessionId
      // Subscribed before `bind`, so that a catalog arriving during the call is not missed. The
      // first one ends the subscription.
      const stop = harness.subscribe({
        catalog() {
          stop()
          if (sessionId && isAwaited()) void openComputerSession(core, sessionId, title)
        },
      })
      // The failure becomes a plain value, because only a `HarnessRequestError` ends the wait.
      // After any other, the subscription stays and a later catalog can still open the session.
      const error = await harness.bind(computerId).catch((failure) => failure)
      if (!(error instanceof HarnessRequestError)) return
      stop()
      if (isAwaited()) store.set({ openTitle: null })
    },
    create: () =>
      createComputerSession(core, { modelId: core.composer.get().modelId, title: t()('chat.new') }),
    leave: () => leaveSession(core),

    async recheck(): Promise<void> {
      const { catalog, isRechecking } = store.get()
      if (isRechecking) return
      store.set({ isRechecking: true })
      // With no catalog there is no computer to ask, so it counts as not back and the offline
      // sheet opens.
      const isBack = catalog
        ? await harness.recheck(catalog.hostDeviceId).then(
            () => true,
            () => false,
          )
        : false
      store.set({ isRechecking: false, isComputerOffline: !isBack, isOfflineSheetOpen: !isBack })
    },

    async setInstant(isInstant: boolean): Promise<void> {
      const { view } = store.get()
      if (!view) return
      const { id: sessionId, orbelId } = view.session
      const responseMode = isInstant ? 'high-responsiveness' : 'default'
      try {
        // Instant sends `showProcess: false`; `responseMode` goes along only when the session has
        // an `orbelId`.
        const changed = await harness.setChatPrefs({
          sessionId,
          showProcess: !isInstant,
          ...(orbelId && { responseMode }),
        })
        changeView(core, sessionId, () => changed)
      } catch (error) {
        // The user may have switched sessions during the call, and the error belongs only to the
        // one it was made for.
        if (store.get().openSessionId === sessionId) store.set({ errorText: errorText(error) })
      }
    },
  }
}

export type ComputerChat = ReturnType<typeof createComputerChat>
