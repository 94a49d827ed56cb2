/*
 * Builds the adapter configuration from an address and a token, shows it as JSON and lets the user
 * copy it. A folded explanation of the token is exported too, for use apart from the card.
 */
import { useCopying } from '@/foundation/async/use-copying'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { IconCheck, IconCopy } from '@/foundation/widgets/icons'
import { scrollIntoView } from '../scroll-into-view'

interface PaperclipWebhookCardProps {
  message: string
  webhookUrl: string
  token: string
  onDone: () => void
}

/** What has to be copied into Paperclip. The token is shown here and never again. */
export function PaperclipWebhookCard({
  message,
  webhookUrl,
  token,
  onDone,
}: PaperclipWebhookCardProps) {
  const { t } = useI18n()
  // One string serves both the display and the copy, so what is pasted is what was seen.
  // `JSON.stringify` also escapes quotes in the values, and the 2 indents each level by two
  // spaces.
  const configuration = JSON.stringify(
    {
      adapterType: 'http',
      adapterConfig: {
        url: webhookUrl,
        method: 'POST',
        headers: { Authorization: `Bearer ${token}` },
      },
    },
    null,
    2,
  )
  const { isCopied, copy } = useCopying(configuration)
  // `scrollIntoView` is a module-level function, so the ref stays the same between renders and
  // scrolls when the card appears. An inline function would be called again at each render.
  return (
    <section ref={scrollIntoView} className="m-connector-card">
      <p>{message}</p>
      <pre className="m-paperclip-code">{configuration}</pre>
      <PaperclipTokenHowTo />
      <div className="m-orbel-buttons">
        <button type="button" className="m-button" onClick={() => void copy()}>
          {isCopied ? <IconCheck /> : <IconCopy />}
          {t('paperclip.copy')}
        </button>
        <button type="button" className="m-button is-primary" onClick={onDone}>
          {t('paperclip.manual.done')}
        </button>
      </div>
    </section>
  )
}

export function PaperclipTokenHowTo() {
  const { t } = useI18n()
  return (
    <details className="m-paperclip-howto">
      <summary>{t('paperclip.token.howto_title')}</summary>
      <p>{t('paperclip.token.howto')}</p>
    </details>
  )
}
