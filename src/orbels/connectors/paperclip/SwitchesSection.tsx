/*
 * Shows the switches of a connection and the choice of what becomes of an issue by default, and
 * saves each change as it is made. What is drawn comes from `shown`, not from `connector`, so that
 * switches and their dependencies follow the same state.
 */
import type { PaperclipConnector, PaperclipSettings } from '@/api/connectors/paperclip-connector'
import { useSavedChanges } from '@/foundation/async/use-saved-changes'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { Row } from '@/foundation/widgets/Row'
import { Section } from '@/foundation/widgets/Section'
import { ChoiceRows } from '../ChoiceRows'
import { isSwitchUsable, PAPERCLIP_SWITCHES } from './paperclip-settings'
import type { PaperclipPartProps } from './paperclip-work'

/** What the orbel may do in Paperclip. The panel says why a change was refused. */
export function SwitchesSection({ connector, save }: PaperclipPartProps) {
  const { t } = useI18n()
  // The cast is needed because the hook deals in patches of the whole connection, while `save`
  // accepts settings. The calls below pass settings alone.
  const { shown, change } = useSavedChanges<PaperclipConnector>(connector, (patch) =>
    save(patch as Partial<PaperclipSettings>),
  )
  // A switch without a value counts as off, and pressing it sends true. With `enabled` off the
  // other rows and the choice are locked, but keep showing their values.
  return (
    <>
      <Section title={t('paperclip.section.switches')}>
        {PAPERCLIP_SWITCHES.map(({ key, label, hint }) => (
          <Row
            key={key}
            title={t(label)}
            detail={t(hint)}
            checked={shown[key] ?? false}
            disabled={!isSwitchUsable(key, shown)}
            onClick={() => void change({ [key]: !shown[key] })}
          />
        ))}
      </Section>
      <ChoiceRows
        title={t('paperclip.disposition.label')}
        note={t('paperclip.disposition.hint')}
        options={(['done', 'handback'] as const).map((value) => ({
          value,
          label: t(`paperclip.disposition.${value}`),
        }))}
        value={shown.autoDisposition ?? 'done'}
        disabled={!shown.enabled}
        onChange={(autoDisposition) => void change({ autoDisposition })}
      />
    </>
  )
}
