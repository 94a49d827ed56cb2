import type { ReactNode } from 'react'
import type { Notice } from './use-auth-form'

interface FormNoticeProps {
  notice: Notice | undefined
  action?: ReactNode
}

const showInFull = (text: HTMLElement | null) => text?.scrollIntoView({ block: 'nearest' })

/** Keeps its place while there is nothing to say, so that the fields below don't move. */
export const FormNotice = ({ notice, action }: FormNoticeProps) => (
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
