import type { CSSProperties, MouseEvent } from 'react'
import { type AvatarState, isAvatarPending } from '@/api/media/avatar-state'
import { useAvatarUrl } from '@/client/use-avatar-url'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { openUserAvatarEditor } from '@/orbels/faces/avatar-editor/avatar-editor-requests'
import './user-avatar.css'

export const avatarInitial = (name: string) => ([...name.trim()][0] ?? 'U').toUpperCase()

interface UserAvatarProps {
  username: string
  avatar: AvatarState | null | undefined
  size?: number
  radius?: number
  className?: string
  title?: string
  showPendingBadge?: boolean
  /** A press lets the user choose another picture. */
  editable?: boolean
  /** Makes it a button. */
  onClick?: (event: MouseEvent) => void
}

/** The signed-in user's picture, or the first letter of the name. */
export function UserAvatar({
  username,
  avatar,
  size = 32,
  radius,
  className = '',
  title = username,
  showPendingBadge = true,
  editable = false,
  onClick,
}: UserAvatarProps) {
  const { t } = useI18n()
  const url = useAvatarUrl(avatar)
  const style = { '--m-avatar-size': `${size}px`, borderRadius: radius } as CSSProperties
  const face = (
    <>
      {url && <img src={url} alt="" draggable={false} />}
      {showPendingBadge && isAvatarPending(avatar) && (
        <span className="m-user-avatar-pending" title={t('avatar.pending')}>
          {t('avatar.pending_badge')}
        </span>
      )}
    </>
  )
  const edit = (event: MouseEvent) => {
    event.stopPropagation()
    openUserAvatarEditor()
  }
  const onPress = editable ? edit : onClick
  const name = editable ? t('avatar.edit') : title
  const shared = {
    className: `m-user-avatar ${className}`,
    style,
    title: name,
    // Drawn by the style sheet: the letter stands for a picture, and is no word to be read out.
    'data-initial': url ? undefined : avatarInitial(username),
  }
  return onPress ? (
    <button type="button" aria-label={name} onClick={onPress} {...shared}>
      {face}
    </button>
  ) : (
    <span role="img" aria-label={name} {...shared}>
      {face}
    </span>
  )
}

/** Beside the user's messages, where the name would only repeat itself. */
export function MessageUserAvatar({
  username,
  avatar,
  fallback = 'U',
}: {
  username?: string
  avatar: AvatarState | null | undefined
  fallback?: string
}) {
  return (
    <span aria-hidden="true">
      <UserAvatar
        username={username || fallback}
        avatar={avatar}
        size={28}
        showPendingBadge={false}
      />
    </span>
  )
}
