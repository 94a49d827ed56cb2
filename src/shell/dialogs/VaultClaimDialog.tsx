import { useEffect, useState } from 'react'
import { useClient } from '@/client/ClientProvider'
import { ModalDialog } from '@/foundation/dialogs/ModalDialog'
import { useTurnToAsk } from '@/foundation/dialogs/use-turn-to-ask'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import type { Translate } from '@/foundation/i18n/translate'
import { failureText } from '@/foundation/network/failure-text'
import { Banner } from '@/foundation/widgets/Banner'
import type { VaultClaimState } from '@/vault/accounts/vault-account-manager'
import type { VaultMoveProgress } from '@/vault/accounts/vault-directory-move'

const NOTHING_MOVED: VaultMoveProgress = { phase: 'preparing', done: 0, total: 0 }

function vaultClaimPhaseLabel(
  t: Translate,
  { phase, done, total }: VaultMoveProgress,
  choice: ClaimChoice,
): string {
  if (choice === 'skip') return t('vault.claim.skipping')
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
  const share = progress.total > 0 ? progress.done / progress.total : undefined

  return (
    <ModalDialog
      title={t('vault.claim.title')}
      busy={busy}
      ignoreBackdrop
      comesByItself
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

type ClaimChoice = 'claim' | 'skip'

/** Notes written before anybody signed in: the account may take them over. */
function useVaultClaim() {
  const client = useClient()
  const { t } = useI18n()
  const [claim, setClaim] = useState<VaultClaimState | null>(null)
  /** The choice being carried out. */
  const [choice, setChoice] = useState<ClaimChoice | null>(null)
  const [progress, setProgress] = useState(NOTHING_MOVED)
  const [error, setError] = useState<string | null>(null)

  useEffect(() => {
    const read = () => void client.getVaultClaimStatus().then(setClaim, () => {})
    read()
    const stopClaims = client.onVaultClaimStatusChanged(setClaim)
    const stopAuth = client.onAuthStateChanged(read)
    return () => {
      stopClaims()
      stopAuth()
    }
  }, [client])

  async function decide(decision: ClaimChoice): Promise<void> {
    setChoice(decision)
    setError(null)
    setProgress(NOTHING_MOVED)
    try {
      setClaim(await client.resolveVaultClaim(decision, setProgress))
    } catch (reason) {
      setError(t('vault.claim.error', { message: failureText(t, reason) }))
    } finally {
      setChoice(null)
    }
  }

  return { pendingClaim: claim?.pendingClaim ?? null, choice, progress, error, decide }
}
