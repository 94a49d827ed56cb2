import { DEFAULT_AVATAR_ID } from '@/api/orbels/orbel-avatar-display'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { cutText } from '@/foundation/values/cut-text'
import { OrbelAvatar, type OrbelAvatarSource } from '@/orbels/faces/avatar/OrbelAvatar'
import {
  isPeerMessageOrigin,
  isPeerTipOrigin,
  isSilentPeerTip,
  parsePeerTip,
  peerTipLabel,
} from './peer-tip'

const SHOWN_CHARACTERS = 80
/** Older servers kept such a message until the orbel was free; it says nothing to the user. */
const DELIVERY_NOTE = '持有后送达'

interface ChatPeerTipProps {
  content: string
  origin?: string
  /** The other one, as far as it is known. */
  peerOrbel?: OrbelAvatarSource
  onOpenOrbel?: (orbelId: string, homeSessionId?: string | null) => void
}

/** One line for an exchange between this orbel and another. */
export function ChatPeerTip({
  content,
  origin,
  peerOrbel = { avatarId: DEFAULT_AVATAR_ID },
  onOpenOrbel,
}: ChatPeerTipProps) {
  const { t, locale } = useI18n()
  const tip = parsePeerTip(content)
  if (isSilentPeerTip(tip)) return null
  if (tip && isPeerTipOrigin(origin)) {
    const { name, shortId, orbelId, homeSessionId, priority } = tip
    return (
      <button
        type="button"
        className={`m-peer-tip${priority ? ' is-urgent' : ''}`}
        title={shortId ? `${name} · ${shortId}` : name}
        disabled={!onOpenOrbel}
        onClick={() => onOpenOrbel?.(orbelId, homeSessionId)}
      >
        <OrbelAvatar orbel={peerOrbel} size={22} />
        {peerTipLabel(tip, locale.resolved)}
      </button>
    )
  }
  if (isPeerMessageOrigin(origin) && content.includes(DELIVERY_NOTE)) return null
  const [firstLine = ''] = content.trim().split('\n')
  return (
    <p className="m-peer-tip">
      <OrbelAvatar orbel={peerOrbel} size={22} />
      {cutText(firstLine, SHOWN_CHARACTERS) || t('chat.peer_tip.fallback')}
    </p>
  )
}
