import { ModalDialog } from '@/foundation/dialogs/ModalDialog'
import { useTurnToAsk } from '@/foundation/dialogs/use-turn-to-ask'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { Banner } from '@/foundation/widgets/Banner'
import type { ShareFork } from './use-share-fork'

interface ShareForkDialogProps {
  share: ShareFork
  canUseCloud: boolean
  onLogin: () => void
}

export function ShareForkDialog({ share, canUseCloud, onLogin }: ShareForkDialogProps) {
  const { t } = useI18n()
  const { token, busy, error, fork, dismiss } = share
  const mayAsk = useTurnToAsk(token !== null)
  if (!token || !mayAsk) return null

  const choices = (
    <>
      <button type="button" className="m-button" disabled={busy} onClick={() => void fork('local')}>
        {t(busy ? 'share.fork.working' : 'share.fork.to_local')}
      </button>
      <button
        type="button"
        className="m-button is-primary"
        disabled={busy}
        onClick={() => void fork('cloud')}
      >
        {t(busy ? 'share.fork.working' : 'share.fork.to_cloud')}
      </button>
    </>
  )

  return (
    <ModalDialog
      title={t('share.fork.title')}
      busy={busy}
      ignoreBackdrop
      onClose={dismiss}
      actions={
        <>
          <button
            type="button"
            className="m-button is-quiet is-wide"
            disabled={busy}
            onClick={dismiss}
          >
            {t('share.fork.cancel')}
          </button>
          {canUseCloud ? (
            choices
          ) : (
            <button type="button" className="m-button is-primary" onClick={onLogin}>
              {t('auth.login')}
            </button>
          )}
        </>
      }
    >
      <div className="m-dialog-texts">
        <p>{t('share.fork.body')}</p>
        <p>
          <code>{t('share.fork.token_hint', { token: token.slice(0, 8) })}</code>
        </p>
        {!canUseCloud && <p>{t('share.fork.login_required')}</p>}
        {error && <Banner tone="danger">{error}</Banner>}
      </div>
    </ModalDialog>
  )
}
