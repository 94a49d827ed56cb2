import { type ReactNode, useState } from 'react'
import type { VersionPolicy } from '@/api/account/update-policy'
import { useAccount } from '@/client/ClientProvider'
import { ModalDialog } from '@/foundation/dialogs/ModalDialog'
import { useTurnToAsk } from '@/foundation/dialogs/use-turn-to-ask'
import { useI18n } from '@/foundation/i18n/I18nProvider'

interface PolicyDialogFrameProps {
  policy: VersionPolicy
  closeText: string
  onClose: () => void
  children?: ReactNode
}

function PolicyDialogFrame({ policy, closeText, onClose, children }: PolicyDialogFrameProps) {
  const { t } = useI18n()
  return (
    <ModalDialog
      title={policy.title}
      onClose={onClose}
      actions={
        <button type="button" className="m-button is-primary" onClick={onClose}>
          {closeText}
        </button>
      }
    >
      <div className="m-dialog-texts">
        <p>{policy.message}</p>
        <p>{t('version_policy.required_version', { version: policy.minVersion })}</p>
        {children}
        <p>{t('version_policy.mobile_update_hint')}</p>
      </div>
    </ModalDialog>
  )
}

interface VersionBlockedDialogProps {
  policy: VersionPolicy
  /** The server's words for the refused sign-in. */
  error: string
  onClose: () => void
}

/** The server lets this version in no more. */
export function VersionBlockedDialog({ policy, error, onClose }: VersionBlockedDialogProps) {
  const { t } = useI18n()
  return (
    <PolicyDialogFrame policy={policy} closeText={t('version_policy.close')} onClose={onClose}>
      {error !== policy.message && <p className="m-field-hint is-error">{error}</p>}
    </PolicyDialogFrame>
  )
}

/** Tells once after each sign-in that the server recommends a newer version. */
export function VersionPolicyNotice() {
  const { t } = useI18n()
  const policy = useAccount((account) => account.versionPolicy)
  const [dismissed, setDismissed] = useState(false)
  const isDue = policy?.level === 'recommended' && !dismissed
  const mayAsk = useTurnToAsk(isDue)
  if (!isDue || !mayAsk) return null
  return (
    <PolicyDialogFrame
      policy={policy}
      closeText={t('version_policy.dismiss')}
      onClose={() => setDismissed(true)}
    />
  )
}
