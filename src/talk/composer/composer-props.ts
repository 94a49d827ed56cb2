import type { ComponentProps, ReactNode, Ref, RefObject } from 'react'

/** A line to tap, a field to write in, or a panel to speak to. */
export type ComposerMode = 'idle' | 'edit' | 'voice'

/** What dictation adds to the composer. */
export interface VoiceSlot {
  available: boolean
  quotaExceeded: boolean
  toggleLabel: string
  onOpenVoice: () => void
  idleIcon: ReactNode
  editIcon?: ReactNode
  panel: ReactNode
  /** Leads back to the keyboard. */
  toolbarLeading: ReactNode
}

type FieldHandlers = ComponentProps<'textarea'>

export interface ChatComposerProps {
  mode: ComposerMode
  draft: string
  onDraftChange: (draft: string) => void
  idleHint: string
  editPlaceholder: string
  top?: ReactNode
  imagePreview?: ReactNode
  hiddenInputs?: ReactNode
  /** Sheets and overlays. */
  bottom?: ReactNode
  shellRef?: Ref<HTMLFieldSetElement>
  idleRef?: Ref<HTMLButtonElement>
  inputRef: RefObject<HTMLTextAreaElement | null>
  readOnly?: boolean
  /** While the user speaks into the field. */
  inputReadOnly?: boolean
  onInputClick?: FieldHandlers['onClick']
  onInputFocus?: FieldHandlers['onFocus']
  onInputBlur?: FieldHandlers['onBlur']
  onOpenEdit: () => void
  onCollapseEdit: () => void
  onSend: () => void
  canSend: boolean
  /** A reply is being written. */
  isRunning: boolean
  allowInputWhileRunning?: boolean
  allowSendWhileRunning?: boolean
  onStop?: () => void
  modelLabel?: ReactNode
  modelExpanded?: boolean
  onModelClick?: () => void
  showModelSelector?: boolean
  instantActive?: boolean
  instantLabel?: string
  instantHint?: string
  onInstantToggle?: () => void
  instantDisabled?: boolean
  onAttachClick: () => void
  attachDisabled?: boolean
  attachAriaLabel?: string
  sendAriaLabel?: string
  stopAriaLabel?: string
  voice?: VoiceSlot
}
