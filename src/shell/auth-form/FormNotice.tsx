import type { ReactNode } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { failureText } from '@/foundation/network/failure-text'
import type { Notice } from './use-auth-form'

interface FormNoticeProps {
  notice: Notice | undefined
  action?: ReactNode
}

const showInFull = (text: HTMLElement | null) => text?.scrollIntoView({ block: 'nearest' })

/** Keeps its place while there is nothing to say, so that the fields below don't move. */
export function FormNotice({ notice, action }: FormNoticeProps) {
  const { t } = useI18n()
  return (
    <div className="m-login-notice">
      {notice && (
        <p
          ref={showInFull}
          role={notice.isError ? 'alert' : 'status'}
          className={`m-field-hint ${notice.isError ? 'is-error' : ''}`}
        >
          {notice.isError ? failureText(t, notice.text) : notice.text} {action}
        </p>
      )}
    </div>
  )
}
