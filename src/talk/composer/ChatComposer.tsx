import { type KeyboardEvent, type MouseEvent, type ReactNode, useLayoutEffect, useRef } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { belongsToInputMethod } from '@/foundation/layout/input-method'
import { IconButton } from '@/foundation/widgets/IconButton'
import { AttachButton, InstantToggle, ModelButton, SendButton, StopButton } from './ComposerButtons'
import type { ChatComposerProps } from './composer-props'
import { autoGrowTextarea, useFocusAfterWriting, useTapOutside } from './writing-field'
import './composer.css'

/** Where the user writes, at the foot of a conversation. All that it shows belongs to its owner. */
export function ChatComposer(props: ChatComposerProps) {
  const { t } = useI18n()
  const { mode, voice } = props
  const composer = useRef<HTMLDivElement>(null)
  useTapOutside(composer, mode === 'edit' ? props.onCollapseEdit : null)
  useFocusAfterWriting(composer, props)

  return (
    <div ref={composer} className="m-composer">
      {props.top}
      {props.imagePreview}
      {props.hiddenInputs}
      <fieldset
        ref={props.shellRef}
        className={`m-composer-shell is-${mode}`}
        aria-label={t('mobile.composer.label')}
        onMouseDown={keepKeyboard}
      >
        <GlidingFrame>
          {mode === 'idle' && <IdleRow {...props} />}
          {mode === 'edit' && <EditField {...props} />}
          {mode === 'voice' && voice?.available && (
            <>
              {voice.panel}
              <div className="m-composer-tools">
                {voice.toolbarLeading}
                <ModelButton {...props} />
                <span className="m-composer-spacer" />
                <AttachButton {...props} />
              </div>
            </>
          )}
        </GlidingFrame>
      </fieldset>
      <p className="m-composer-disclaimer">{t('chat.ai_disclaimer')}</p>
      {props.bottom}
    </div>
  )
}

/** A button that took the focus from the text would close the phone's keyboard. */
function keepKeyboard(event: MouseEvent): void {
  if (!(event.target instanceof HTMLTextAreaElement)) event.preventDefault()
}

const isInputAllowed = ({ isRunning, allowInputWhileRunning = false }: ChatComposerProps) =>
  !isRunning || allowInputWhileRunning

function VoiceButton({ icon, ...props }: ChatComposerProps & { icon: ReactNode }) {
  const { voice } = props
  if (!voice?.available) return null
  return (
    <IconButton
      label={voice.toggleLabel}
      className={voice.quotaExceeded ? 'is-used-up' : ''}
      disabled={!isInputAllowed(props)}
      onClick={voice.onOpenVoice}
    >
      {icon}
    </IconButton>
  )
}

function IdleRow(props: ChatComposerProps) {
  const { voice, isRunning, onStop } = props
  const draft = props.draft.trim()
  return (
    <div className="m-composer-row">
      <VoiceButton {...props} icon={voice?.idleIcon} />
      <button
        ref={props.idleRef}
        type="button"
        className={`m-composer-idle ${draft ? '' : 'is-empty'}`}
        disabled={!isInputAllowed(props)}
        onClick={props.onOpenEdit}
      >
        {draft || props.idleHint}
      </button>
      {isRunning && onStop ? (
        <StopButton label={props.stopAriaLabel} onStop={onStop} />
      ) : (
        <AttachButton {...props} />
      )}
    </div>
  )
}

function EditField(props: ChatComposerProps) {
  const { t } = useI18n()
  const { inputRef, draft, isRunning, canSend, onSend, onStop, voice } = props
  const mayWrite = !props.readOnly && isInputAllowed(props)
  const maySend = !isRunning || (props.allowSendWhileRunning ?? props.allowInputWhileRunning)

  // biome-ignore lint/correctness/useExhaustiveDependencies: each change of the text may need room
  useLayoutEffect(() => {
    if (inputRef.current) autoGrowTextarea(inputRef.current)
  }, [draft])

  const sendByKey = (event: KeyboardEvent) => {
    const isSendKey = event.key === 'Enter' && (event.metaKey || event.ctrlKey)
    if (!isSendKey || belongsToInputMethod(event.nativeEvent)) return
    event.preventDefault()
    if (!isRunning || (maySend && canSend)) onSend()
  }

  return (
    <>
      <textarea
        ref={inputRef}
        className="m-composer-input"
        rows={2}
        value={draft}
        placeholder={props.editPlaceholder}
        readOnly={!mayWrite || props.inputReadOnly}
        enterKeyHint="enter"
        inputMode="text"
        onChange={(event) => {
          if (mayWrite) props.onDraftChange(event.target.value)
        }}
        onKeyDown={sendByKey}
        onClick={props.onInputClick}
        onFocus={props.onInputFocus}
        onBlur={props.onInputBlur}
      />
      <div className="m-composer-tools" role="toolbar" aria-label={t('mobile.composer.tools')}>
        <VoiceButton {...props} icon={voice?.editIcon ?? voice?.idleIcon} />
        <InstantToggle {...props} />
        <ModelButton {...props} />
        <span className="m-composer-spacer" />
        <AttachButton {...props} />
        {isRunning && onStop && !(maySend && canSend) ? (
          <StopButton label={props.stopAriaLabel} onStop={onStop} />
        ) : (
          <SendButton label={props.sendAriaLabel} disabled={!canSend} onSend={onSend} />
        )}
      </div>
    </>
  )
}

/**
 * Glides to the height of what it holds. That itself has its new height at once, so that the caret
 * in a text field never leaves the sight.
 */
function GlidingFrame({ children }: { children: ReactNode }) {
  const frame = useRef<HTMLDivElement>(null)
  const content = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    const observer = new ResizeObserver(() => {
      if (!frame.current || !content.current) return
      frame.current.style.height = `${content.current.offsetHeight}px`
    })
    if (content.current) observer.observe(content.current)
    return () => observer.disconnect()
  }, [])
  return (
    <div ref={frame} className="m-gliding-frame">
      <div ref={content}>{children}</div>
    </div>
  )
}
