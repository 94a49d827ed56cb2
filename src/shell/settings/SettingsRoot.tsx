import { useState } from 'react'
import { formatVersionLabel } from '@/api/account/server-version'
import type { AvatarState } from '@/api/media/avatar-state'
import type { UserRecord } from '@/client/account/auth-records'
import { useClient } from '@/client/ClientProvider'
import { useAction } from '@/foundation/async/use-action'
import { useLoad } from '@/foundation/async/use-load'
import { useWhileShown } from '@/foundation/async/use-while-shown'
import { WEBSITE_URL } from '@/foundation/build-config'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { IconChevronRight, IconExternalLink, IconLogout } from '@/foundation/widgets/icons'
import { Row } from '@/foundation/widgets/Row'
import { Section } from '@/foundation/widgets/Section'
import { Spinner } from '@/foundation/widgets/Spinner'
import { UserAvatar } from '@/talk/message/UserAvatar'
import type { StorageUsage } from '@/vault/status/storage-usage'
import { useEnvironment } from '../auth/EnvironmentBanner'
import { privacyPolicyUrl } from '../gates/LegalLinks'
import { CreditGrantRewardsList } from '../grants/CreditGrantRewardsList'
import { AppearanceSection } from './AppearanceSection'
import { PermissionRules } from './PermissionRules'
import { SETTINGS_SCREENS, type SettingsScreenId } from './settings-screens'
import type { SettingsData } from './use-settings-data'

function creditsText(user: UserRecord | null): string {
  const credits = user?.credits?.total ?? user?.credit ?? 0
  return Number.isInteger(credits) ? String(credits) : credits.toFixed(2)
}

export interface MobileSettingsProps {
  active: boolean
  screen: SettingsScreenId
  onScreenChange: (screen: SettingsScreenId) => void
  user: UserRecord | null
  avatar: AvatarState | null
  cloudStorage: StorageUsage | null
  grantCount: number
}

interface SettingsRootProps extends MobileSettingsProps {
  data: SettingsData
  /** The screen that the user returns from. */
  cameFrom: SettingsScreenId | null
}

const LISTED_SCREENS = (Object.keys(SETTINGS_SCREENS) as SettingsScreenId[]).filter((screen) => {
  const { parent, unlisted } = SETTINGS_SCREENS[screen]
  return parent === 'root' && !unlisted
})

export function SettingsRoot({
  user,
  avatar,
  grantCount,
  data,
  cameFrom,
  onScreenChange,
}: SettingsRootProps) {
  const { t } = useI18n()
  const version = useVersionLabel()
  const environment = useEnvironment()
  const showDeletion = useWhileShown(() => onScreenChange('delete-account'))

  return (
    <>
      <Section>
        <div className="m-settings-user">
          <UserAvatar username={user?.username ?? ''} avatar={avatar} size={52} editable />
          <div>
            <p className="m-settings-name">{user?.username}</p>
            <p className="m-settings-credits">
              {t('auth.credits')}: {creditsText(user)}
            </p>
          </div>
          <RewardsButton count={grantCount} />
        </div>
      </Section>

      <AppearanceSection />

      <Section title={t('mobile.settings.chat_vault')}>
        {LISTED_SCREENS.map((screen) => {
          const { title, summary: Summary } = SETTINGS_SCREENS[screen]
          return (
            <Row
              key={screen}
              title={t(title)}
              detail={typeof Summary === 'string' ? t(Summary) : Summary && <Summary data={data} />}
              end={<IconChevronRight />}
              autoFocus={cameFrom === screen}
              onClick={() => onScreenChange(screen)}
            />
          )
        })}
      </Section>

      <PermissionRules permissions={data.permissions} />
      <PrivacySection
        cameFromDeletion={cameFrom === 'delete-account'}
        onDeleteAccount={async () => {
          await data.deletion.reload()
          showDeletion()
        }}
      />

      {environment && (
        <Section title={t('settings.environment')}>
          <Row title={environment.label} detail={environment.serverUrl} />
        </Section>
      )}
      <Section title={t('settings.about')}>
        <Row title="Orbel Mobile" value={version} onClick={data.countVersionTap} />
      </Section>

      <SignOutButton />
    </>
  )
}

function SignOutButton() {
  const { t } = useI18n()
  const client = useClient()
  const signOut = useAction(() => client.logout())
  return (
    <button
      type="button"
      className="m-button is-danger is-quiet is-wide"
      disabled={signOut.busy}
      onClick={signOut.run}
    >
      {signOut.busy ? <Spinner /> : <IconLogout size={18} />}
      {t('auth.logout')}
    </button>
  )
}

/** Its list stays open when the last reward that counts is claimed or dismissed there. */
function RewardsButton({ count }: { count: number }) {
  const { t } = useI18n()
  const [open, setOpen] = useState(false)
  return (
    <>
      {count > 0 && (
        <button type="button" className="m-button is-small" onClick={() => setOpen(true)}>
          {t('credit_grant.rewards_menu', { count })}
        </button>
      )}
      {open && <CreditGrantRewardsList onClose={() => setOpen(false)} />}
    </>
  )
}

interface PrivacySectionProps {
  cameFromDeletion: boolean
  onDeleteAccount: () => Promise<void>
}

function PrivacySection({ cameFromDeletion, onDeleteAccount }: PrivacySectionProps) {
  const { t, locale } = useI18n()
  const client = useClient()
  const openDeletion = useAction(onDeleteAccount)
  const open = (url: string) => void client.openWebPreview(url)

  return (
    <Section title={t('mobile.settings.privacy_legal')}>
      <Row
        title={t('settings.privacy_policy')}
        end={<IconExternalLink />}
        onClick={() => open(privacyPolicyUrl(client.getServerUrl(), locale.resolved))}
      />
      <Row
        title={t('settings.complaint')}
        end={<IconExternalLink />}
        onClick={() => open(`${WEBSITE_URL}/complaint`)}
      />
      <Row title={t('settings.terms')} value={t('settings.terms.coming_soon')} disabled />
      <Row
        title={t('settings.privacy.delete_account')}
        danger
        autoFocus={cameFromDeletion}
        disabled={openDeletion.busy}
        end={openDeletion.busy ? <Spinner /> : <IconChevronRight />}
        onClick={openDeletion.run}
      />
    </Section>
  )
}

/** The versions of app and server. */
function useVersionLabel(): string {
  const client = useClient()
  const app = useLoad('app', () => client.getAppVersion())
  const server = useLoad('server', () => client.getServerVersion())
  return formatVersionLabel(app.data, server.data) ?? '…'
}
