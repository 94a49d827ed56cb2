/*
 * Lists the Feishu groups of a bot, each with a switch and a reply level of its own. A row saves a
 * change at once, without a separate button, and hands the server's answer up to the parent, from
 * where the new list comes back down. If a save is refused, the row shows the error and the parent
 * is told to load the current state, because the group may have changed meanwhile.
 */
import { useId } from 'react'
import type { FeishuGroup, ImReplyLevel } from '@/api/connectors/im-connectors'
import { useClient } from '@/client/ClientProvider'
import { useSavedChanges } from '@/foundation/async/use-saved-changes'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { useTimeFormat } from '@/foundation/time/use-time-format'
import { Section } from '@/foundation/widgets/Section'
import { failReadably } from '@/orbels/cloud-orbel-error-text'
import { IM_REPLY_LEVELS } from './ImCapabilitiesEditor'
import { LaneSessionLink } from './LaneSessionLink'

interface FeishuGroupsListProps {
  orbel: { id: string; name: string }
  groups: FeishuGroup[]
  onChange: (groups: FeishuGroup[]) => void
  onRefused: () => void
  onOpenSession: (sessionId: string) => void
}

/** The groups that the bot is in, and when it speaks there. */
export function FeishuGroupsList({ orbel, groups, ...handlers }: FeishuGroupsListProps) {
  const { t } = useI18n()
  return (
    <Section title={t('im.feishu.groups_title')}>
      {groups.length === 0 && <p className="m-orbel-none">{t('im.feishu.groups_empty')}</p>}
      {groups.map((group) => (
        <GroupRow key={group.chatId} orbel={orbel} group={group} {...handlers} />
      ))}
    </Section>
  )
}

interface GroupRowProps extends Omit<FeishuGroupsListProps, 'groups'> {
  group: FeishuGroup
}

function GroupRow({ orbel, group, onChange, onRefused, onOpenSession }: GroupRowProps) {
  const { t } = useI18n()
  const client = useClient()
  const format = useTimeFormat()
  const { chatId, sessionId, lastMessageAt } = group
  // A group without a name, or with an empty one, goes by its chat id.
  const name = group.name || chatId
  // The switch and the select carry the same labels in all rows; pointing to the name tells screen
  // readers which group they belong to.
  const nameId = useId()
  // A patch holds just the field that was changed, so saving the level does not send the switch
  // along. The answer is the whole list of groups, not the one group, and replaces the parent's
  // list. The catch asks for a reload first and then throws, so onChange is not reached and the
  // hook gets the error to show.
  const { shown, error, change } = useSavedChanges(group, async (patch: Partial<FeishuGroup>) =>
    onChange(
      await client.imConnectors.updateFeishuGroup(orbel.id, chatId, patch).catch((error) => {
        onRefused()
        return failReadably(t, 'im.feishu.err_generic')(error)
      }),
    ),
  )

  // A select has no null, so the empty string stands in for it: a level of null selects the
  // default option, and choosing that option turns '' back into null. The level cannot be changed
  // while the group is switched off.
  return (
    <div className="m-row is-stacked">
      <div className="m-feishu-group">
        <span id={nameId} className="m-row-texts">
          {sessionId ? (
            <LaneSessionLink
              sessionId={sessionId}
              kind="feishu"
              title={`${orbel.name} · ${name}`}
              label={name}
              onOpenSession={onOpenSession}
            />
          ) : (
            name
          )}
          {lastMessageAt && <small>{format.dateTime(lastMessageAt)}</small>}
        </span>
        <button
          type="button"
          role="switch"
          aria-checked={shown.enabled}
          aria-label={t('im.feishu.group_enabled')}
          aria-describedby={nameId}
          className="m-switch-button"
          onClick={() => void change({ enabled: !shown.enabled })}
        >
          <span className={`m-switch ${shown.enabled ? 'is-on' : ''}`} />
        </button>
      </div>
      <select
        className="m-input"
        aria-label={t('im.caps.group_level')}
        aria-describedby={nameId}
        disabled={!shown.enabled}
        value={shown.level ?? ''}
        onChange={({ target }) =>
          void change({ level: (target.value || null) as ImReplyLevel | null })
        }
      >
        <option value="">{t('im.feishu.group_level_default')}</option>
        {IM_REPLY_LEVELS.map((level) => (
          <option key={level} value={level}>
            {t(`im.caps.level_${level}`)}
          </option>
        ))}
      </select>
      {error && (
        <p role="alert" className="m-field-hint is-error">
          {error}
        </p>
      )}
    </div>
  )
}
