import { useState } from 'react'
import { useLoad } from '@/foundation/async/use-load'
import { useI18n } from '@/foundation/i18n/I18nProvider'

/** Asks for a URL that plays the file; `fresh` for another than the one known so far. */
type MediaUrlResolver = (ref: string, options?: { fresh?: boolean }) => Promise<string>

interface DeliveryMediaPlayerProps {
  mediaRef: string
  kind: 'video' | 'audio'
  label: string
  resolveMediaUrl: MediaUrlResolver
}

export const DeliveryMediaPlayer = (props: DeliveryMediaPlayerProps) => (
  <Player key={props.mediaRef} {...props} />
)

/** URLs expire, so a file that doesn't play gets a second one. */
function Player({ mediaRef, kind, label, resolveMediaUrl }: DeliveryMediaPlayerProps) {
  const { t } = useI18n()
  const [failures, setFailures] = useState(0)
  const fresh = failures > 0
  const url = useLoad(fresh ? 'fresh' : 'known', () => resolveMediaUrl(mediaRef, { fresh }))
  const element = {
    src: url.data,
    controls: true,
    preload: 'metadata',
    'aria-label': label,
    onError: () => setFailures(failures + 1),
  }

  const hasFailed = failures > 1 || url.status === 'failed'
  if (hasFailed || !url.data) {
    return (
      <span className={`m-delivery-player is-${kind}`} role="status">
        {t(hasFailed ? 'chat.delivery_open_failed' : 'chat.image_loading')}
      </span>
    )
  }
  return kind === 'video' ? (
    <video className="m-delivery-player is-video" playsInline {...element} />
  ) : (
    <audio className="m-delivery-player is-audio" {...element} />
  )
}
