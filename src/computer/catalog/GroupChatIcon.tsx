import { useEffect, useState } from 'react'
import { lettersOf } from '@/foundation/values/letters'
import { groupLetterAvatarUrl } from '@/orbels/faces/avatar/group-letter-avatar'
import type { HarnessClient } from '../link/harness-client'
import type { HarnessGroupChat } from '../link/harness-records'

interface GroupChatIconProps {
  client: Pick<HarnessClient, 'readGroupIcon'>
  group: HarnessGroupChat
  size?: number
}

/** The picture of a group, which its computer may have to send; until then, its letters. */
export function GroupChatIcon({ client, group, size = 40 }: GroupChatIconProps) {
  const { id, title, iconParts = [], iconDataUrl, hasCustomIcon, iconRev } = group
  const [own, setOwn] = useState<{ key: string; url: string } | null>(null)
  const key = hasCustomIcon ? `${id} ${iconRev}` : ''
  useEffect(() => {
    if (!key) return
    const owner = new AbortController()
    client.readGroupIcon(id, owner.signal).then(
      ({ mimeType, content }) => setOwn({ key, url: `data:${mimeType};base64,${content}` }),
      () => undefined,
    )
    return () => owner.abort()
  }, [client, id, key])

  const letters = groupLetterAvatarUrl(
    iconParts.length > 0 ? iconParts : lettersOf(title).slice(0, 1),
  )
  const url = hasCustomIcon ? (own?.key === key ? own.url : letters) : iconDataUrl || letters
  return (
    <img
      src={url}
      alt=""
      width={size}
      height={size}
      style={{ borderRadius: Math.round(size / 4), objectFit: 'cover' }}
    />
  )
}
