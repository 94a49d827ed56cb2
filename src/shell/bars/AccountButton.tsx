import type { ComponentProps } from 'react'
import type { AuthState } from '@/client/account/auth-records'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { IconButton } from '@/foundation/widgets/IconButton'
import { UserAvatar } from '@/talk/message/UserAvatar'

interface AccountButtonProps extends Omit<ComponentProps<'button'>, 'children'> {
  auth: AuthState
  avatarSize: number
}

/** Leads to the settings. It shows who is signed in, and how many rewards wait. */
export function AccountButton({ auth, avatarSize, ...button }: AccountButtonProps) {
  const { t } = useI18n()
  const username = auth.user?.username ?? ''
  const count = auth.creditGrants?.count ?? 0
  // In as little room as there is.
  const shownCount = count > 9 ? '9+' : String(count)
  const rewards = count > 0 && t('credit_grant.rewards_waiting', { count: shownCount })
  return (
    <IconButton
      label={[username, t('settings.title'), rewards].filter(Boolean).join(', ')}
      {...button}
    >
      <UserAvatar username={username} avatar={auth.avatar} size={avatarSize} />
      {count > 0 && <span className="m-badge">{shownCount}</span>}
    </IconButton>
  )
}
