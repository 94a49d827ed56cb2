/*
 * Gathers the legal links and the way to delete the account. Links open in the client's web
 * preview, while deletion is left to the parent's callback.
 */
import { useClient } from '@/client/ClientProvider'
import { useAction } from '@/foundation/async/use-action'
import { WEBSITE_URL } from '@/foundation/build-config'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { IconChevronRight, IconExternalLink } from '@/foundation/widgets/icons'
import { Row } from '@/foundation/widgets/Row'
import { Section } from '@/foundation/widgets/Section'
import { Spinner } from '@/foundation/widgets/Spinner'
import { privacyPolicyUrl } from '../gates/legal-urls'

/**
 * The policy address is built on the press, from the server address of that moment and the
 * resolved language, so a preference of 'auto' never ends up in it.
 */
export function PrivacySection({ onDeleteAccount }: { onDeleteAccount: () => Promise<void> }) {
  const { t, locale } = useI18n()
  const client = useClient()
  // Wrapping the callback gives a busy flag: until its promise settles the row is disabled and
  // shows a spinner, so a second press can't start it again.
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
        disabled={openDeletion.busy}
        end={openDeletion.busy ? <Spinner /> : <IconChevronRight />}
        onClick={openDeletion.run}
      />
    </Section>
  )
}
