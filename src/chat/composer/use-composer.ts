import { useState } from 'react'
import type { MessageImage } from '@/foundation/records/chat-records'

export type ComposerMode = 'idle' | 'edit' | 'voice'

/** What the user is writing, with its images and the model that is to answer. */
export interface Composer {
  mode: ComposerMode
  setMode: (mode: ComposerMode) => void
  draft: string
  setDraft: (draft: string) => void
  images: MessageImage[]
  /** The chosen model, or "auto". */
  modelId: string
  /** Empties it for a message that is on its way, and closes all that had opened around it. */
  clear: () => void
  /** Gives back what could not be sent, before anything written since. */
  putBack: (text: string, images: MessageImage[]) => void
  /** What goes with a message: nothing where the model chooses itself. */
  modelForSend: (modelId?: string) => { modelId?: string; reasoningEffort?: string }
  /** Tells the user when the model can't see images. */
  checkVisionSupport: (modelId?: string) => boolean
  /** Whether the error was the server's refusal of so many images; the user is told. */
  handleTooManyImagesError: (error: unknown) => boolean
  showToast: (text: string) => void
}

export function useComposer(): Composer {
  const [mode, setMode] = useState<ComposerMode>('idle')
  const [draft, setDraft] = useState('')
  const [images, setImages] = useState<MessageImage[]>([])
  return {
    mode,
    setMode,
    draft,
    setDraft,
    images,
    modelId: 'auto',
    clear() {
      setMode('idle')
      setDraft('')
      setImages([])
    },
    putBack(text, images) {
      setMode('edit')
      setDraft((draft) => (draft ? `${text}\n${draft}` : text))
      setImages((picked) => [...images, ...picked])
    },
    modelForSend: () => ({}),
    checkVisionSupport: () => true,
    handleTooManyImagesError: () => false,
    showToast: () => {},
  }
}
