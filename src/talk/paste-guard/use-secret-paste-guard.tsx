import { type ReactNode, useCallback, useRef, useState } from 'react'
import type { SecretPasteWarningState } from '@/api/secrets/secret-records'
import type { MobileClient } from '@/client/mobile-client'
import { type SecretPasteDecision, SecretPasteDialog } from './SecretPasteDialog'
import { hasNonIdentifierSecret, type SecretMatch, scanTextForSecrets } from './secret-scan'

const FIRST_WARNING: SecretPasteWarningState = { count: 0, muted: false, muteOfferAfter: 3 }

type WarningClient = Pick<MobileClient, 'fetchSecretPasteWarning' | 'recordSecretPasteDecision'>

/** Asks before a text goes out that looks as if it held a secret. */
export function useSecretPasteGuard(getClient: () => WarningClient): {
  /** Resolves to whether the text may be sent. */
  confirmSecretPaste: (text: string) => Promise<boolean>
  secretPasteDialog: ReactNode
} {
  const known = useRef<SecretPasteWarningState | null>(null)
  const [question, setQuestion] = useState<{
    matches: SecretMatch[]
    offerMute: boolean
    decide: (decision: SecretPasteDecision) => void
  } | null>(null)

  const confirmSecretPaste = useCallback(
    async (text: string) => {
      const matches = scanTextForSecrets(text)
      if (!hasNonIdentifierSecret(matches)) return true
      const client = getClient()
      known.current ??= await client.fetchSecretPasteWarning().catch(() => null)
      const warning = known.current ?? FIRST_WARNING
      if (warning.muted) return true

      const offerMute = warning.count >= warning.muteOfferAfter
      const { send, mute } = await new Promise<SecretPasteDecision>((decide) =>
        setQuestion({ matches, offerMute, decide }),
      )
      setQuestion(null)
      const decision = send ? 'send' : 'cancel'
      const told = await client.recordSecretPasteDecision({ decision, mute }).catch(() => null)
      known.current = told ?? { ...warning, count: warning.count + 1, muted: mute }
      return send
    },
    [getClient],
  )

  const secretPasteDialog = question && (
    <SecretPasteDialog
      matches={question.matches}
      offerMute={question.offerMute}
      onDecide={question.decide}
    />
  )
  return { confirmSecretPaste, secretPasteDialog }
}
