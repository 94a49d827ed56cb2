import { type ReactNode, useEffect, useRef, useState } from 'react'
import type { Notice } from './use-auth-form'

interface AuthFieldsProps {
  busy: boolean
  notice: Notice | undefined
  /** A way out of what the notice says. */
  noticeAction?: ReactNode
  submitText: string
  submittingText: string
  onSubmit: () => Promise<void>
  children: ReactNode
}

/** The fields of a form with the button that sends them, below what the form has to say. */
export function AuthFields({
  busy,
  notice,
  noticeAction,
  submitText,
  submittingText,
  onSubmit,
  children,
}: AuthFieldsProps) {
  const form = useRef<HTMLFormElement>(null)
  const lastFocused = useRef<HTMLElement>(null)
  const [submitting, setSubmitting] = useState(false)

  // At first and after each answer, the focus goes to the field to correct or the first empty one,
  // else back to where it was: while the form is busy, nothing in it can hold the focus.
  useEffect(() => {
    if (busy || !form.current) return
    const fields = [...form.current.querySelectorAll('input')]
    const next = fields.find(({ name, value }) => (notice?.field ? name === notice.field : !value))
    const target = next ?? lastFocused.current
    target?.focus()
  }, [busy, notice])

  return (
    <>
      <FormNotice notice={notice?.field ? undefined : notice} action={noticeAction} />
      <form
        ref={form}
        className="m-login-fields"
        onFocus={(event) => {
          lastFocused.current = event.target
        }}
        onSubmit={async (event) => {
          event.preventDefault()
          setSubmitting(true)
          await onSubmit()
          setSubmitting(false)
        }}
      >
        {children}
        <button type="submit" className="m-button is-primary is-wide">
          {busy && submitting ? submittingText : submitText}
        </button>
      </form>
    </>
  )
}

interface FormNoticeProps {
  notice: Notice | undefined
  action?: ReactNode
}

const showInFull = (text: HTMLElement | null) => text?.scrollIntoView({ block: 'nearest' })

/** Keeps its place while there is nothing to say, so that the fields below don't move. */
export function FormNotice({ notice, action }: FormNoticeProps) {
  return (
    <div className="m-login-notice">
      {notice && (
        <p
          ref={showInFull}
          role={notice.isError ? 'alert' : 'status'}
          className={`m-field-hint ${notice.isError ? 'is-error' : ''}`}
        >
          {notice.text} {action}
        </p>
      )}
    </div>
  )
}
