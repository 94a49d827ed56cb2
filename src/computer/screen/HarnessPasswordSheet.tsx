/*
 * Shows a password form for as long as the question's store holds a request, and hands the typed
 * text back through `submit`. The store decides what is on screen and when input is locked: while
 * `isVerifying` is true, the field and the buttons are disabled. The typed text lives only in the
 * form's own state, so it goes when the form does. A request that carries a notice shows it as an
 * error under the field.
 */
import { type FormEvent, useEffect, useRef, useState } from 'react'
import { ModalDialog } from '@/foundation/dialogs/ModalDialog'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { useStore } from '@/foundation/state/store'
import { IconButton } from '@/foundation/widgets/IconButton'
import { IconClose, IconLock } from '@/foundation/widgets/icons'
import { COMPUTER_TEXTS, passwordExplanation } from '../computer-texts'
import { harnessAccessErrorText } from '../link/harness-errors'
import type { HarnessPasswordPrompt } from '../link/harness-records'
import type { PasswordQuestion } from './password-question'
import './password-sheet.css'

/** Asks for the password of a computer, whenever the link needs it. */
export function HarnessPasswordSheet({ passwords }: { passwords: PasswordQuestion }) {
  const request = useStore(passwords.store, (state) => state.request)
  const isVerifying = useStore(passwords.store, (state) => state.isVerifying)
  if (!request) return null
  // The key ties the typed text to one computer. A request with another `hostDeviceId` mounts a
  // fresh form; a repeated one for the same computer keeps the form and changes only its props.
  return (
    <PasswordForm
      key={request.hostDeviceId}
      request={request}
      isVerifying={isVerifying}
      onSubmit={passwords.submit}
      onCancel={passwords.cancel}
    />
  )
}

interface PasswordFormProps {
  request: HarnessPasswordPrompt
  isVerifying: boolean
  onSubmit: (password: string) => void
  onCancel: () => void
}

function PasswordForm({ request, isVerifying, onSubmit, onCancel }: PasswordFormProps) {
  const { t } = useI18n()
  const [password, setPassword] = useState('')
  const [isRevealed, setIsRevealed] = useState(false)
  const field = useRef<HTMLInputElement>(null)
  const { notice, hostName } = request
  // Runs on mount and again whenever verifying ends: a disabled input cannot hold the focus, so it
  // has to be given back for the next try.
  useEffect(() => {
    if (!isVerifying) field.current?.focus()
  }, [isVerifying])

  const submit = (event: FormEvent) => {
    event.preventDefault()
    if (!password || isVerifying) return
    // Clearing the state first does not empty what is handed on, because `password` is still the
    // value of this render.
    setPassword('')
    setIsRevealed(false)
    onSubmit(password)
  }

  return (
    <ModalDialog
      kind="sheet"
      title={
        <span className="m-password-title">
          <IconLock size={20} />
          {COMPUTER_TEXTS.password}
        </span>
      }
      titleEnd={
        <IconButton label={t('common.close')} disabled={isVerifying} onClick={onCancel}>
          <IconClose size={20} />
        </IconButton>
      }
      busy={isVerifying}
      onClose={onCancel}
    >
      <form className="m-password-form" autoComplete="off" onSubmit={submit}>
        <p className="m-password-explanation">{passwordExplanation(hostName)}</p>
        <fieldset
          className="m-password-field"
          onBlur={({ currentTarget, relatedTarget }) => {
            // Moving from the field to the reveal button stays inside the fieldset and keeps the
            // text visible. When the focus goes nowhere, `relatedTarget` is null, `contains` gives
            // false, and the password is hidden.
            if (!currentTarget.contains(relatedTarget)) setIsRevealed(false)
          }}
        >
          <input
            ref={field}
            className="m-input"
            type={isRevealed ? 'text' : 'password'}
            aria-label={COMPUTER_TEXTS.password}
            placeholder={COMPUTER_TEXTS.password}
            aria-invalid={notice !== null}
            value={password}
            disabled={isVerifying}
            autoComplete="off"
            autoCapitalize="off"
            autoCorrect="off"
            spellCheck={false}
            onChange={({ target }) => setPassword(target.value)}
          />
          <button
            type="button"
            className="m-button is-quiet"
            disabled={isVerifying}
            // On an iPhone the press would take the focus from the field, which hides the password first.
            onMouseDown={(event) => event.preventDefault()}
            onClick={() => setIsRevealed(!isRevealed)}
          >
            {isRevealed ? COMPUTER_TEXTS.hidePassword : COMPUTER_TEXTS.showPassword}
          </button>
        </fieldset>
        {notice && (
          <p role="alert" className="m-field-hint is-error">
            {harnessAccessErrorText(`password_${notice.kind}`, notice)}
          </p>
        )}
        <button
          type="submit"
          className="m-button is-primary is-wide"
          disabled={!password || isVerifying}
        >
          {isVerifying ? COMPUTER_TEXTS.verifying : COMPUTER_TEXTS.connect}
        </button>
      </form>
    </ModalDialog>
  )
}
