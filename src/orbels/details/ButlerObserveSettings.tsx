/*
 * Loads the butler's settings and shows a single switch for including the user's devices. The
 * outer component owns the loaded data and the call that saves, the inner one tracks the change in
 * progress. A successful save puts the server's answer in place of the loaded data, and from there
 * it comes back down as the stored value.
 */
import type { ButlerObservation } from '@/api/orbels/butler-settings'
import { useClient } from '@/client/ClientProvider'
import { useLoad } from '@/foundation/async/use-load'
import { useSavedChanges } from '@/foundation/async/use-saved-changes'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { Banner } from '@/foundation/widgets/Banner'
import { Row } from '@/foundation/widgets/Row'
import { Section } from '@/foundation/widgets/Section'
import { failReadably } from '../cloud-orbel-error-text'

/** Whether the user's computers report to the butler. How much it may see is set on the web. */
export function ButlerObserveSettings() {
  const { t } = useI18n()
  const client = useClient()
  const { data, error, setData } = useLoad('butler-settings', () =>
    client.getCloudButlerSettings().catch(failReadably(t, 'orbels.butler.settings_load_failed')),
  )

  // Takes only the changed fields. The answer, not the change, becomes the new data, so the server
  // has the last word on what is stored.
  async function save(changes: Partial<ButlerObservation>): Promise<void> {
    setData(
      await client
        .updateCloudButlerSettings(changes)
        .catch(failReadably(t, 'orbels.butler.settings_save_failed')),
    )
  }

  // Only a failed load takes the place of the section. A failed save is shown inside it, below the
  // switch.
  if (error) return <Banner tone="danger">{error}</Banner>
  return data && <ObservationSection stored={data.settings} save={save} />
}

interface ObservationSectionProps {
  stored: ButlerObservation
  save: (changes: Partial<ButlerObservation>) => Promise<void>
}

/**
 * Separate from the loader so that useSavedChanges starts with settings that are already there.
 */
function ObservationSection({ stored, save }: ObservationSectionProps) {
  const { t } = useI18n()
  const { shown, error, change } = useSavedChanges(stored, save)
  // With observing off the switch keeps its value but can't be used, and the note tells why.
  const isOff = shown.observeLevel === 'off'
  return (
    <Section
      title={t('orbels.butler.observe_scope')}
      note={t(isOff ? 'orbels.butler.observe_off' : 'orbels.butler.include_devices_hint')}
    >
      <Row
        title={t('orbels.butler.include_devices')}
        checked={shown.inspectDevices}
        disabled={isOff}
        onClick={() => void change({ inspectDevices: !shown.inspectDevices })}
      />
      {error && <Banner tone="danger">{error}</Banner>}
    </Section>
  )
}
