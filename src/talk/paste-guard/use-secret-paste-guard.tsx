import { type ReactNode, useCallback, useRef, useState } from 'react'
import type { SecretPasteWarningState } from '@/api/secrets/secret-records'
import type { MobileClient } from '@/client/mobile-client'
import { ModalDialog } from '@/foundation/dialogs/ModalDialog'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import {
  hasNonIdentifierSecret,
  maskSecretValue,
  type SecretMatch,
  scanTextForSecrets,
} from './secret-scan'
import './paste-guard.css'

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

const MAX_LISTED = 5

interface SecretPasteDecision {
  send: boolean
  /** Never to be asked again. */
  mute: boolean
}

interface SecretPasteDialogProps {
  matches: SecretMatch[]
  offerMute: boolean
  onDecide: (decision: SecretPasteDecision) => void
}

function SecretPasteDialog({ matches, offerMute, onDecide }: SecretPasteDialogProps) {
  const { t, locale } = useI18n()
  const [mute, setMute] = useState(false)
  const secrets = matches.filter(({ identifier }) => !identifier)
  const listed = (secrets.length > 0 ? secrets : matches).slice(0, MAX_LISTED)

  return (
    <ModalDialog
      title={t('secret_paste.title')}
      ignoreBackdrop
      comesByItself
      actions={
        <>
          <button
            type="button"
            className="m-button"
            // biome-ignore lint/a11y/noAutofocus: the safe answer is the one that Enter gives
            autoFocus
            onClick={() => onDecide({ send: false, mute })}
          >
            {t('secret_paste.cancel')}
          </button>
          <button
            type="button"
            className="m-button is-danger"
            onClick={() => onDecide({ send: true, mute })}
          >
            {t('secret_paste.send')}
          </button>
        </>
      }
    >
      <div className="m-secret-paste">
        <p>{t('secret_paste.body')}</p>
        <p>{t('secret_paste.found')}</p>
        <ul>
          {listed.map(({ start, label, labelEn, value, identifier }) => (
            <li key={start}>
              {locale.resolved === 'zh' ? label : labelEn}{' '}
              <code>{maskSecretValue(value, identifier)}</code>
            </li>
          ))}
        </ul>
        <p>{t('secret_paste.rotate_hint')}</p>
        {offerMute && (
          <label>
            <input
              type="checkbox"
              checked={mute}
              onChange={(event) => setMute(event.target.checked)}
            />{' '}
            {t('secret_paste.mute')}
          </label>
        )}
      </div>
    </ModalDialog>
  )
}
