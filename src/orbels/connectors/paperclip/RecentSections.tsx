/*
 * Renders two read-only lists from data handed in: the boundaries of a connection and its recent
 * events. Nothing is loaded or changed here. Both prefer showing a raw value to hiding an entry
 * they have no special text or style for.
 */
import type { PaperclipConnector, PaperclipEvent } from '@/api/connectors/paperclip-connector'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { isTextKey } from '@/foundation/i18n/translate'
import { useTimeFormat } from '@/foundation/time/use-time-format'
import { Section } from '@/foundation/widgets/Section'

/** The rules in force, as the server states them. */
export function BoundariesSection({ connector }: { connector: PaperclipConnector }) {
  const { t } = useI18n()
  // Without boundaries the title stands over an empty list.
  return (
    <Section title={t('paperclip.section.boundaries')}>
      <ul className="m-paperclip-rules">
        {connector.boundaries?.map(({ key, kind, params = {} }) => {
          // The key comes from the server, so there may be no text for it; `isTextKey` checks
          // this, and the bare key is shown otherwise.
          const textKey = `paperclip.boundary.${key}`
          // A number stays one: the text for a single wake-up is another.
          const variables = Object.entries(params).map(([name, value]) => [
            name,
            typeof value === 'number' ? value : String(value),
          ])
          // 'fixed' gets a plain tag, while another kind gets the accent.
          return (
            <li key={key}>
              <span className={`m-tag ${kind === 'fixed' ? '' : 'is-accent'}`}>
                {t(`paperclip.boundary.kind_${kind}`)}
              </span>
              <span>{isTextKey(textKey) ? t(textKey, Object.fromEntries(variables)) : key}</span>
            </li>
          )
        })}
      </ul>
    </Section>
  )
}

/**
 * 'rejected' counts anywhere in the kind, so 'x_rejected' is trouble. The other two must match in
 * full: 'error_x' is not.
 */
const isTrouble = (kind: string) =>
  kind.includes('rejected') || kind === 'error' || kind === 'action_blocked'

/**
 * Keeps the order in which the events are passed; nothing is sorted or cut here.
 */
export function ActivitySection({ events }: { events: PaperclipEvent[] }) {
  const { t } = useI18n()
  const format = useTimeFormat()
  return (
    <Section title={t('paperclip.section.activity')}>
      {events.length === 0 && <p className="m-orbel-none">{t('paperclip.activity_empty')}</p>}
      <ul className="m-paperclip-events">
        {events.map(({ id, createdAt, kind, summary }) => (
          <li key={id}>
            <span>{format.dateTime(createdAt)}</span>
            <span className={isTrouble(kind) ? 'is-trouble' : undefined}>{kind}</span>
            <span>{summary}</span>
          </li>
        ))}
      </ul>
    </Section>
  )
}
