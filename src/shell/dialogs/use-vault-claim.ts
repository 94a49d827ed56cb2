import { useEffect, useState } from 'react'
import { useClient } from '@/client/ClientProvider'
import { errorText } from '@/foundation/async/error-text'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import type { VaultClaimState } from '@/vault/accounts/vault-account-manager'
import type { VaultMoveProgress } from '@/vault/accounts/vault-directory-move'

export type ClaimChoice = 'claim' | 'skip'

/** Notes written before anybody signed in: the account may take them over. */
export function useVaultClaim() {
  const client = useClient()
  const { t } = useI18n()
  const [claim, setClaim] = useState<VaultClaimState | null>(null)
  /** The choice being carried out. */
  const [choice, setChoice] = useState<ClaimChoice | null>(null)
  const [progress, setProgress] = useState<VaultMoveProgress | null>(null)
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
    setProgress(null)
    try {
      setClaim(await client.resolveVaultClaim(decision, setProgress))
    } catch (reason) {
      setError(t('vault.claim.error', { message: errorText(reason) }))
    } finally {
      setChoice(null)
    }
  }

  return { pendingClaim: claim?.pendingClaim ?? null, choice, progress, error, decide }
}
