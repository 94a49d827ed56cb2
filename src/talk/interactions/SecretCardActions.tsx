import type { ReactNode } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'

interface SecretCardActionsProps {
  busy: boolean
  canSubmit?: boolean
  onCancel?: () => void
  /** The label of the button that submits. */
  children: ReactNode
}

export function SecretCardActions({
  busy,
  canSubmit = true,
  onCancel,
  children,
}: SecretCardActionsProps) {
  const { t } = useI18n()
  return (
    <>
      {onCancel && (
        <button type="button" className="m-button is-quiet" disabled={busy} onClick={onCancel}>
          {t('common.cancel')}
        </button>
      )}
      <button type="submit" className="m-button is-primary" disabled={busy || !canSubmit}>
        {children}
      </button>
    </>
  )
}
