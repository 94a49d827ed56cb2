/*
 * Shows an orbel's nightly memory settings, the times of its last runs, and buttons that start or
 * cancel a run now. Settings and actions take two paths: settings go through useSavedChanges to
 * details.save, while actions go through details.act and leave one line of text as their outcome.
 * Which buttons appear follows from memory.activity, which comes in with the loaded details and is
 * not tracked here.
 */
import { useEffect, useRef, useState } from 'react'
import type { CloudOrbelDetails, MemoryRunStart } from '@/api/orbels/cloud-orbel-mind'
import { useClient } from '@/client/ClientProvider'
import { useSavedChanges } from '@/foundation/async/use-saved-changes'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import type { Translate } from '@/foundation/i18n/translate'
import { normalizeOrbelMemorySettings } from '@/foundation/records/client-settings'
import type { TextKey } from '@/foundation/strings'
import { useTimeFormat } from '@/foundation/time/use-time-format'
import { Banner } from '@/foundation/widgets/Banner'
import { Row } from '@/foundation/widgets/Row'
import { Section } from '@/foundation/widgets/Section'
import { failReadably } from '../cloud-orbel-error-text'
import { TimeOfDayField } from './TimeOfDayField'
import type { OrbelDetails } from './use-orbel-details'

/**
 * Normalizing no settings at all yields the default window, which the time fields show for an
 * orbel that has no start or end of its own.
 */
const { dreamingWindowStart: USUAL_START, dreamingWindowEnd: USUAL_END } =
  normalizeOrbelMemorySettings()

interface DreamingTabProps {
  details: OrbelDetails
  loaded: CloudOrbelDetails
}

/** When an orbel tidies its memory: every night, or right now. */
export function DreamingTab({ details, loaded: { orbel, memory } }: DreamingTabProps) {
  const { t, locale } = useI18n()
  const client = useClient()
  const format = useTimeFormat()
  const [result, setResult] = useState('')
  const outcome = useRef<HTMLParagraphElement>(null)

  // The banner that tells of a nap pushes it down, out of sight on a phone.
  // biome-ignore lint/correctness/useExhaustiveDependencies: both move it
  useEffect(() => {
    // An emptied result needs no scrolling. With 'nearest' the page moves only as far as it must,
    // and not at all if the line is already in view.
    if (result) outcome.current?.scrollIntoView({ block: 'nearest', behavior: 'smooth' })
  }, [result, memory.activity])

  // Whoever comes back to the tab has read it.
  useEffect(() => () => setResult(''), [])

  const settings = useSavedChanges(orbel, details.save)
  const { shown } = settings
  // Either a setting being saved or an action under way locks the action buttons, so the two don't
  // overlap from this tab.
  const busy = settings.busy || details.busy

  // Runs one action and shows the text it resolves to. Clearing the old text first matters when
  // the same outcome comes twice: without it the state would not change and the effect above would
  // not scroll to it.
  const run = (act: () => Promise<string>) => {
    setResult('')
    void details.act(async () => {
      setResult(await act().catch(failReadably(t, 'orbels.details.actions.failed')))
    })
  }
  // Returns a function instead of starting at once, so that run can clear the old result and hand
  // the work to details.act first.
  const start = (kind: 'nap' | 'dreaming') => async () => {
    // Both kinds are forced, yet the server can still decline, so the answer is read for its
    // reason.
    const options = { force: true, locale: locale.resolved }
    const answer =
      kind === 'nap'
        ? await client.startCloudOrbelNap(orbel.id, options)
        : await client.startCloudOrbelDreaming(orbel.id, options)
    return memoryActionResultText(t, kind, answer)
  }
  // Offered only while an activity is running. Whatever is not a nap is cancelled as dreaming.
  const cancel = async () => {
    const { cancelled } =
      memory.activity === 'nap'
        ? await client.cancelCloudOrbelNap(orbel.id)
        : await client.cancelCloudOrbelDreaming(orbel.id)
    // An answer of false is no thrown error, so it has to be turned into the failure text here.
    return t(`orbels.details.actions.${cancelled ? 'cancelled' : 'failed'}`)
  }

  // The dreaming button also needs dreaming to be switched on; a nap can be started without it.
  // While an activity runs, both give way to the one cancel button.
  return (
    <>
      {settings.error && <Banner tone="danger">{settings.error}</Banner>}
      <Section note={t('orbels.cloud.dreaming.toggle_hint')}>
        <Row
          title={t('orbels.dreaming.toggle')}
          checked={shown.dreamingEnabled}
          onClick={() => void settings.change({ dreamingEnabled: !shown.dreamingEnabled })}
        />
      </Section>

      <Section
        title={t('settings.orbel_memory.dreaming_window')}
        note={t('orbels.cloud.dreaming.timezone_hint')}
      >
        <TimeOfDayField
          label={t('orbels.details.dreaming.start')}
          value={shown.dreamingWindowStart ?? USUAL_START}
          onChange={(dreamingWindowStart) => void settings.change({ dreamingWindowStart })}
        />
        <TimeOfDayField
          label={t('orbels.details.dreaming.end')}
          value={shown.dreamingWindowEnd ?? USUAL_END}
          onChange={(dreamingWindowEnd) => void settings.change({ dreamingWindowEnd })}
        />
      </Section>

      <Section title={t('orbels.details.dreaming.status')}>
        <Row
          title={t('orbels.details.dreaming.last_nap')}
          value={format.dateTime(memory.lastNapAt)}
        />
        <Row
          title={t('orbels.details.dreaming.last_dream')}
          value={format.dateTime(memory.lastDreamingAt)}
        />
        <Row
          title={t('orbels.details.dreaming.last_success_day')}
          value={memory.lastDreamingSuccessDay || '—'}
        />
      </Section>

      <section className="m-section">
        <h2 className="m-section-title">{t('orbels.details.actions')}</h2>
        <div className="m-orbel-buttons">
          {memory.activity ? (
            <button type="button" className="m-button" disabled={busy} onClick={() => run(cancel)}>
              {t('orbels.details.actions.cancel')}
            </button>
          ) : (
            <>
              <button
                type="button"
                className="m-button"
                disabled={busy}
                onClick={() => run(start('nap'))}
              >
                {t('orbels.details.actions.nap')}
              </button>
              <button
                type="button"
                className="m-button"
                disabled={busy || !shown.dreamingEnabled}
                onClick={() => run(start('dreaming'))}
              >
                {t('orbels.details.actions.dreaming')}
              </button>
            </>
          )}
        </div>
        <p ref={outcome} className="m-section-note" role="status">
          {result}
        </p>
      </section>
    </>
  )
}

/**
 * Maps the server's reasons for not starting to texts. The keys must match those reasons exactly.
 */
const REFUSALS: Record<string, TextKey> = {
  'nothing-to-merge': 'orbels.details.actions.nothing',
  busy: 'orbels.details.actions.busy',
  'below-threshold': 'orbels.details.actions.below_threshold',
  disabled: 'orbels.details.actions.disabled',
  'outside-window': 'orbels.details.actions.outside_window',
  'session-busy': 'orbels.details.actions.session_busy',
}

/** What became of the wish that an orbel tidies its memory now. */
function memoryActionResultText(
  t: Translate,
  run: 'nap' | 'dreaming',
  { started, reason = '' }: MemoryRunStart,
): string {
  // The kind of run is part of the text key: 'nap' gives orbels.details.actions.nap_started.
  if (started) return t(`orbels.details.actions.${run}_started`)
  // A reason that is absent or not in the table reads as a general failure; 'busy', for example,
  // finds its own text.
  return t(REFUSALS[reason] ?? 'orbels.details.actions.failed')
}
