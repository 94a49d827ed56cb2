import { useState } from 'react'
import type { PaperclipSettings } from '@/api/connectors/paperclip-connector'
import { useClient } from '@/client/ClientProvider'
import { useLoad } from '@/foundation/async/use-load'
import { useSavedChanges } from '@/foundation/async/use-saved-changes'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { useTimeFormat } from '@/foundation/time/use-time-format'
import { Row } from '@/foundation/widgets/Row'
import { Section } from '@/foundation/widgets/Section'
import { TextField } from '@/foundation/widgets/TextField'
import { ChoiceRows } from '../ChoiceRows'
import type { PaperclipPartProps } from './paperclip-work'

const AUTOMATIC = 'auto'
const NOTIFY_MODES = ['decisions', 'always', 'never'] as const

type NotifyMode = PaperclipSettings['ownerNotifyMode']

/** Each issue has a conversation of its own with the orbel, apart from the user's. */
export function LanesSection({ work, connector, save }: PaperclipPartProps) {
  const { t } = useI18n()
  const client = useClient()
  const format = useTimeFormat()
  const [model, setModel] = useState<string | null>(null)
  const { id, lastWakeAt, laneModelId } = connector
  const stored: { ownerNotifyMode?: NotifyMode } = { ownerNotifyMode: connector.ownerNotifyMode }
  const notify = useSavedChanges(stored, (patch: typeof stored) => save(patch))
  const { data: lanes = [] } = useLoad(`${id} ${lastWakeAt}`, async () =>
    (await client.getOrbelLanes(work.orbel.id)).filter(
      ({ kind, connectorId }) => kind === 'paperclip' && connectorId === id,
    ),
  )

  const shownModel = model ?? laneModelId ?? ''
  const isChanged = shownModel.trim() !== (laneModelId ?? '')
  return (
    <>
      <Section title={t('paperclip.section.lanes')} note={t('paperclip.lanes.intro')}>
        {lanes.length === 0 && <p className="m-orbel-none">{t('paperclip.lanes.empty')}</p>}
        {lanes.map((lane) => (
          <Row
            key={lane.id}
            title={lane.title || lane.conversationKey}
            detail={format.dateTime(lane.lastActivityAt)}
            value={lane.modelId || laneModelId || AUTOMATIC}
          />
        ))}
      </Section>
      <form
        className="m-connector-card"
        onSubmit={async (event) => {
          event.preventDefault()
          if (await save({ laneModelId: shownModel.trim() || null })) setModel(null)
        }}
      >
        <TextField
          label={t('paperclip.lanes.model')}
          hint={t('paperclip.lanes.model_hint')}
          placeholder={AUTOMATIC}
          autoCapitalize="off"
          spellCheck={false}
          value={shownModel}
          onChange={({ target }) => setModel(target.value)}
          end={
            <button type="submit" className="m-button" disabled={work.busy || !isChanged}>
              {t('common.save')}
            </button>
          }
        />
      </form>
      <ChoiceRows
        title={t('paperclip.lanes.notify')}
        note={t('paperclip.lanes.notify_hint')}
        options={NOTIFY_MODES.map((value) => ({
          value,
          label: t(`paperclip.lanes.notify_${value}`),
        }))}
        value={notify.shown.ownerNotifyMode ?? 'decisions'}
        onChange={(ownerNotifyMode) => void notify.change({ ownerNotifyMode })}
      />
    </>
  )
}
