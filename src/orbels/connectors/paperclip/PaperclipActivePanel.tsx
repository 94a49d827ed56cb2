import type { PaperclipConnector, PaperclipEvent } from '@/api/connectors/paperclip-connector'
import { useClient } from '@/client/ClientProvider'
import { AllowlistsSection } from './AllowlistsSection'
import { ConnectionSection } from './ConnectionSection'
import { LanesSection } from './LanesSection'
import { LimitsSection } from './LimitsSection'
import type { PaperclipPartProps, PaperclipWork } from './paperclip-work'
import { ActivitySection, BoundariesSection } from './RecentSections'
import { SwitchesSection } from './SwitchesSection'

interface PaperclipActivePanelProps {
  work: PaperclipWork
  connector: PaperclipConnector
  events: PaperclipEvent[]
  onRemove: () => void
}

/** A connection at work: its facts, what the orbel may do there, and what has happened. */
export function PaperclipActivePanel({
  work,
  connector,
  events,
  onRemove,
}: PaperclipActivePanelProps) {
  const client = useClient()
  const save: PaperclipPartProps['save'] = (patch) =>
    // The rules in force and the activity follow from the settings.
    work.run(async () => work.show(await client.updatePaperclipSettings(work.orbel.id, patch)))

  const part = { work, connector, save }
  return (
    <>
      <ConnectionSection {...part} onRemove={onRemove} />
      <SwitchesSection {...part} />
      <LimitsSection {...part} />
      <AllowlistsSection {...part} />
      {connector.ownerNotifyMode && <LanesSection {...part} />}
      <BoundariesSection connector={connector} />
      <ActivitySection events={events} />
    </>
  )
}
