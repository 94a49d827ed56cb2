/*
 * Collects the App ID and App Secret of a Feishu app and hands them, trimmed, to the parent, which
 * sends them and reports whether that worked. The same form serves a first connection, an expired
 * one and a change of working credentials. The presence of onCancel marks the last case: it adds
 * the Cancel button, prefills the App ID and scrolls the form into view.
 */
import { useState } from 'react'
import type { FeishuConnector } from '@/api/connectors/im-connectors'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { TextField } from '@/foundation/widgets/TextField'
import { scrollIntoView } from '../scroll-into-view'

interface FeishuCredentialsFormProps {
  connector: FeishuConnector | null
  busy: boolean
  /** Resolves to whether Feishu took them. The secret is kept in the field only. */
  onSubmit: (appId: string, appSecret: string) => Promise<boolean>
  /** Given while working credentials are there to return to. */
  onCancel?: () => void
}

/** What the user's own Feishu app signs in with. */
export function FeishuCredentialsForm({
  connector,
  busy,
  onSubmit,
  onCancel,
}: FeishuCredentialsFormProps) {
  const { t } = useI18n()
  // Read once, at mounting. For an expired connector the old id is merely the placeholder, so it
  // has to be typed again before the button is enabled.
  const [appId, setAppId] = useState(onCancel ? (connector?.appId ?? '') : '')
  const [secret, setSecret] = useState('')

  // After a success the secret is not kept in the page any longer; after a failure it stays, so
  // that a typing error can be corrected.
  const submit = async () => {
    if (await onSubmit(appId.trim(), secret.trim())) setSecret('')
  }
  return (
    <form
      ref={onCancel && scrollIntoView}
      className="m-connector-card"
      onSubmit={(event) => {
        // Without this, the browser would submit the form itself and load the page anew.
        event.preventDefault()
        void submit()
      }}
    >
      <TextField
        label="App ID"
        placeholder={connector?.appId ?? 'cli_…'}
        autoComplete="off"
        autoCapitalize="off"
        spellCheck={false}
        value={appId}
        onChange={({ target }) => setAppId(target.value)}
      />
      <TextField
        label="App Secret"
        type="password"
        autoComplete="new-password"
        value={secret}
        onChange={({ target }) => setSecret(target.value)}
      />
      <div className="m-orbel-buttons">
        <button
          type="submit"
          className="m-button is-primary"
          disabled={busy || !appId.trim() || !secret.trim()}
        >
          {t(connector ? 'im.feishu.save_credentials' : 'im.feishu.connect')}
        </button>
        {onCancel && (
          <button type="button" className="m-button" disabled={busy} onClick={onCancel}>
            {t('common.cancel')}
          </button>
        )}
      </div>
      <p className="m-field-hint">{t('im.feishu.requirements')}</p>
    </form>
  )
}
