import { useState } from 'react'
import type { WechatLogin } from '@/api/connectors/im-connectors'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { keyboardFocusProps } from '@/foundation/layout/keyboard-focus'
import { scrollIntoView } from '../scroll-into-view'

const WECHAT_STATUS_KEYS = {
  wait: 'im.wechat.status_wait',
  scanned: 'im.wechat.status_scanned',
  need_verify: 'im.wechat.status_need_verify',
  confirmed: 'im.wechat.status_scanned',
  expired: 'im.wechat.status_expired',
  failed: 'im.wechat.status_failed',
} as const

interface WechatSignInProps {
  login: WechatLogin
  busy: boolean
  onSubmit: (digits: string) => void
  onRetry: () => void
  onCancel: () => void
}

/** The QR code to scan, and what WeChat waits for. */
export function WechatSignIn({ login, busy, onSubmit, onRetry, onCancel }: WechatSignInProps) {
  const { t } = useI18n()
  const [digits, setDigits] = useState('')
  const { status, qrSvg, error } = login
  const isOver = status === 'expired' || status === 'failed'
  return (
    <section ref={scrollIntoView} className="m-wechat-sign-in">
      {qrSvg && (
        <img
          className={isOver ? 'is-over' : undefined}
          src={`data:image/svg+xml;charset=utf-8,${encodeURIComponent(qrSvg)}`}
          alt={t('im.wechat.qr_alt')}
          width={220}
          height={220}
        />
      )}
      <p role="status">{t(WECHAT_STATUS_KEYS[status] ?? WECHAT_STATUS_KEYS.wait)}</p>
      {error && (
        <p role="alert" className="m-field-hint is-error">
          {error}
        </p>
      )}
      {status === 'need_verify' && (
        <form
          className="m-field-line"
          onSubmit={(event) => {
            event.preventDefault()
            onSubmit(digits.trim())
          }}
        >
          <input
            className="m-input"
            inputMode="numeric"
            autoComplete="one-time-code"
            aria-label={t('im.wechat.verify_placeholder')}
            placeholder={t('im.wechat.verify_placeholder')}
            value={digits}
            onChange={({ target }) => setDigits(target.value)}
            {...keyboardFocusProps()}
          />
          <button type="submit" className="m-button is-primary" disabled={busy || !digits.trim()}>
            {t('im.wechat.verify_submit')}
          </button>
        </form>
      )}
      <div className="m-orbel-buttons">
        {isOver && (
          <button type="button" className="m-button is-primary" disabled={busy} onClick={onRetry}>
            {t('im.wechat.retry')}
          </button>
        )}
        <button type="button" className="m-button" onClick={onCancel}>
          {t('common.cancel')}
        </button>
      </div>
      <p className="m-section-note">{t('im.wechat.requirements')}</p>
    </section>
  )
}
