/*
 * Edits what an orbel may do in a messenger: its access to the vault and, where the connector has
 * groups, whether and when it speaks there. There is no save button: each control sends its one
 * change, and the connector that the server returns goes up to the parent. WeChat and Feishu share
 * this editor, and the capabilities themselves decide which controls appear.
 */
import type {
  FeishuConnector,
  ImCapabilities,
  ImKind,
  ImReplyLevel,
  WechatConnector,
} from '@/api/connectors/im-connectors'
import { useClient } from '@/client/ClientProvider'
import { useSavedChanges } from '@/foundation/async/use-saved-changes'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { Banner } from '@/foundation/widgets/Banner'
import { Row } from '@/foundation/widgets/Row'
import { Section } from '@/foundation/widgets/Section'
import { SegmentedControl } from '@/foundation/widgets/SegmentedControl'
import { failReadably } from '@/orbels/cloud-orbel-error-text'
import { ChoiceRows } from '../ChoiceRows'

/**
 * The order is the one shown, here and in the list of groups. Each value also completes a text
 * key, so 'mention' needs im.caps.level_mention, and a new level needs its text.
 */
export const IM_REPLY_LEVELS: readonly ImReplyLevel[] = ['mention', 'addressed', 'proactive']

const IM_VAULT_ACCESS_OPTIONS = ['off', 'read', 'write'] as const

interface ImCapabilitiesEditorProps<Connector> {
  orbelId: string
  kind: ImKind
  connector: Connector
  onChange: (connector: Connector) => void
  /** The connection may have been changed or ended on another device. */
  onRefused: () => void
}

/** What an orbel may do while it speaks through a messenger. */
export function ImCapabilitiesEditor<Connector extends WechatConnector | FeishuConnector>({
  orbelId,
  kind,
  connector,
  onChange,
  onRefused,
}: ImCapabilitiesEditorProps<Connector>) {
  const { t } = useI18n()
  const client = useClient()
  // Only the changed capability is sent. On a refusal the parent is asked to reload before the
  // error is thrown on, and onChange is skipped.
  const { shown, error, change } = useSavedChanges(
    connector.capabilities,
    async (capabilities: Partial<ImCapabilities>) => {
      const changed = await client.imConnectors
        .setCapabilities(orbelId, kind, capabilities)
        .catch((error) => {
          onRefused()
          return failReadably(t, 'im.caps.err_save')(error)
        })
      // The compiler cannot tell from kind which connector comes back, so whoever uses this editor
      // must pass a kind that fits the connector.
      onChange(changed as Connector)
    },
  )

  // Groups has three cases: undefined leaves out the switch, false shows it turned off, and true
  // adds the reply levels. A missing groupLevel is shown as 'mention' without being saved.
  return (
    <>
      {error && <Banner tone="danger">{error}</Banner>}
      <Section title={t('im.caps.title')} note={t('im.caps.vault_hint')}>
        <div className="m-row is-stacked">
          <span className="m-row-title">{t('im.caps.vault')}</span>
          <SegmentedControl
            label={t('im.caps.vault')}
            options={IM_VAULT_ACCESS_OPTIONS.map((value) => ({
              value,
              label: t(`im.caps.vault_${value}`),
            }))}
            value={shown.vault}
            onChange={(vault) => void change({ vault })}
          />
        </div>
      </Section>
      {shown.groups !== undefined && (
        <Section note={t('im.caps.groups_hint')}>
          <Row
            title={t('im.caps.groups')}
            checked={shown.groups}
            onClick={() => void change({ groups: !shown.groups })}
          />
        </Section>
      )}
      {shown.groups && (
        <ChoiceRows
          title={t('im.caps.group_level')}
          options={IM_REPLY_LEVELS.map((value) => ({ value, label: t(`im.caps.level_${value}`) }))}
          value={shown.groupLevel ?? 'mention'}
          onChange={(groupLevel) => void change({ groupLevel })}
        />
      )}
    </>
  )
}
