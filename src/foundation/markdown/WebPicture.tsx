import { useState } from 'react'
import { useI18n } from '../i18n/I18nProvider'
import { InlineButton } from './InlineButton'

/** Those that the user has asked for, so that they are there when their text is drawn anew. */
const asked = new Set<string>()

interface WebPictureProps {
  src?: string
  alt?: string
  /** Written by somebody else than the user. */
  isStrangers?: boolean
}

/**
 * A picture from the web. Its address can carry words of the user away the moment it is loaded, if a
 * misled agent wrote it; so those of others wait for a tap, and nobody is told where they are shown.
 */
export function WebPicture({ src, alt = '', isStrangers = false }: WebPictureProps) {
  const [hasFailed, setHasFailed] = useState(false)
  const [, showAsked] = useState(false)
  // Models write addresses to be filled in, such as "https://[your-domain]/logo.png".
  if (!src || hasFailed || !URL.canParse(src, location.href)) return <MissingPicture alt={alt} />
  const { protocol, host } = new URL(src, location.href)
  const isFromWeb = protocol.startsWith('http') && host !== location.host
  if (isFromWeb && isStrangers && !asked.has(src)) {
    const ask = () => {
      asked.add(src)
      showAsked(true)
    }
    return <OfferedPicture host={host} alt={alt} onAsk={ask} />
  }
  return <img src={src} alt={alt} referrerPolicy="no-referrer" onError={() => setHasFailed(true)} />
}

function MissingPicture({ alt }: { alt: string }) {
  const { t } = useI18n()
  return <span className="m-picture-note">{alt || t('chat.image_failed')}</span>
}

function OfferedPicture({ host, alt, onAsk }: { host: string; alt: string; onAsk: () => void }) {
  const { t } = useI18n()
  return (
    <InlineButton onClick={onAsk}>
      {alt ? t('chat.image_ask_named', { name: alt, host }) : t('chat.image_ask', { host })}
    </InlineButton>
  )
}
