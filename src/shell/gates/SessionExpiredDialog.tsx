import { useI18n } from '@/foundation/i18n/I18nProvider'
import { ModalDialog } from '@/foundation/widgets/ModalDialog'

interface SessionExpiredDialogProps {
  onStay: () => void
  onSignOut: () => void
}

/** The server no longer accepts the sign-in; notes and local chats can still be read. */
export function SessionExpiredDialog({ onStay, onSignOut }: SessionExpiredDialogProps) {
  const { t } = useI18n()
  return (
    <ModalDialog
      title={t('auth.session_expired.title')}
      onClose={onStay}
      actions={
        <>
          <button type="button" className="m-button" onClick={onStay}>
            {t('auth.session_expired.cancel')}
          </button>
          <button type="button" className="m-button is-primary" onClick={onSignOut}>
            {t('auth.session_expired.confirm')}
          </button>
        </>
      }
    >
      {t('auth.session_expired.message')}
    </ModalDialog>
  )
}
