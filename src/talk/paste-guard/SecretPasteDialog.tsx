import { useState } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { ModalDialog } from '@/foundation/widgets/ModalDialog'
import { maskSecretValue, type SecretMatch } from './secret-scan'
import './paste-guard.css'

const MAX_LISTED = 5

export interface SecretPasteDecision {
  send: boolean
  /** Never to be asked again. */
  mute: boolean
}

interface SecretPasteDialogProps {
  matches: SecretMatch[]
  offerMute: boolean
  onDecide: (decision: SecretPasteDecision) => void
}

export function SecretPasteDialog({ matches, offerMute, onDecide }: SecretPasteDialogProps) {
  const { t, locale } = useI18n()
  const [mute, setMute] = useState(false)
  const secrets = matches.filter(({ identifier }) => !identifier)
  const listed = (secrets.length > 0 ? secrets : matches).slice(0, MAX_LISTED)

  return (
    <ModalDialog
      title={t('secret_paste.title')}
      ignoreBackdrop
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
