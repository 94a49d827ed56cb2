import { useI18n } from '@/foundation/i18n/I18nProvider'
import type { Translate } from '@/foundation/i18n/translate'
import { Banner } from '@/foundation/widgets/Banner'
import { ModalDialog } from '@/foundation/widgets/ModalDialog'
import { useTurnToAsk } from '@/foundation/widgets/use-turn-to-ask'
import type { VaultMoveProgress } from '@/vault/accounts/vault-directory-move'
import { type ClaimChoice, useVaultClaim } from './use-vault-claim'

function vaultClaimPhaseLabel(
  t: Translate,
  progress: VaultMoveProgress | null,
  choice: ClaimChoice,
): string {
  if (choice === 'skip') return t('vault.claim.skipping')
  if (!progress) return t('vault.claim.working')
  const { phase, done, total } = progress
  if (phase === 'preparing') return t('vault.claim.phase.preparing')
  if (phase === 'finishing') return t('vault.claim.phase.finishing')
  return total > 0
    ? t('vault.claim.phase.moving_count', { done, total })
    : t('vault.claim.phase.moving')
}

/** Asks once what becomes of the notes from before the sign-in; it can't be put off. */
export function VaultClaimDialog() {
  const { t } = useI18n()
  const { pendingClaim, choice, progress, error, decide } = useVaultClaim()
  const mayAsk = useTurnToAsk(pendingClaim !== null)
  if (!pendingClaim || !mayAsk) return null
  const busy = choice !== null
  const share = progress && progress.total > 0 ? progress.done / progress.total : undefined

  return (
    <ModalDialog
      title={t('vault.claim.title')}
      busy={busy}
      ignoreBackdrop
      actions={
        <>
          <button
            type="button"
            className="m-button"
            disabled={busy}
            onClick={() => void decide('skip')}
          >
            {t('vault.claim.skip')}
          </button>
          <button
            type="button"
            className="m-button is-primary"
            disabled={busy}
            onClick={() => void decide('claim')}
          >
            {t(choice === 'claim' ? 'vault.claim.working' : 'vault.claim.accept')}
          </button>
        </>
      }
    >
      <div className="m-dialog-texts">
        <p>{t('vault.claim.body')}</p>
        <p>
          <code>{pendingClaim.legacyPath}</code>
          <br />
          {t('vault.claim.count', { count: pendingClaim.entryCount })}
        </p>
        {choice && (
          <p role="status">
            {vaultClaimPhaseLabel(t, progress, choice)}
            <progress
              className="m-progress"
              max={100}
              value={share === undefined ? undefined : Math.min(100, Math.round(share * 100))}
            />
          </p>
        )}
        {error && <Banner tone="danger">{error}</Banner>}
      </div>
    </ModalDialog>
  )
}
