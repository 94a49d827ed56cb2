/*
 * Lists the stored permission rules, each with a button that removes it. The parent owns the
 * loaded summary; a removal goes to the client, and the summary it resolves to is put back with
 * `setData`, so the list is up to date without another load.
 */
import type { PermissionSummary } from '@/client/agents/agent-questions'
import { useClient } from '@/client/ClientProvider'
import type { Loaded } from '@/foundation/async/use-load'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { IconButton } from '@/foundation/widgets/IconButton'
import { IconClose } from '@/foundation/widgets/icons'
import { Row } from '@/foundation/widgets/Row'
import { Section } from '@/foundation/widgets/Section'

/** What the phone's own agents may do without asking again. */
export function PermissionRules({ permissions }: { permissions: Loaded<PermissionSummary> }) {
  const { t } = useI18n()
  const client = useClient()
  // Missing data is treated as an empty list, so the row for no rules appears then too.
  const rules = permissions.data?.rules ?? []

  return (
    <Section title={t('settings.permissions')}>
      {rules.length === 0 && <Row title={t('settings.permissions.empty')} disabled />}
      {rules.map(({ id, decision, operation, workspaceId, pathPrefix }) => {
        // A rule reads as verdict, operation and place, with the path prefix beneath. Any place
        // other than 'vault' is named as the workspace.
        const verdict = t(
          decision === 'deny' ? 'settings.permissions.deny' : 'settings.permissions.allow',
        )
        const place = t(workspaceId === 'vault' ? 'settings.vault' : 'panel.workspace')
        return (
          <Row
            key={id}
            title={`${verdict} ${operation} (${place})`}
            detail={pathPrefix}
            danger={decision === 'deny'}
            end={
              <IconButton
                label={t('common.remove')}
                onClick={() => void client.removePermissionRule(id).then(permissions.setData)}
              >
                <IconClose />
              </IconButton>
            }
          />
        )
      })}
    </Section>
  )
}
