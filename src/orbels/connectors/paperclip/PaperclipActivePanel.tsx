import type {
  PaperclipConnector,
  PaperclipEvent,
  PaperclipSettings,
} from '@/api/connectors/paperclip-connector'
import { useClient } from '@/client/ClientProvider'
import { AllowlistsSection } from './AllowlistsSection'
import { ConnectionSection } from './ConnectionSection'
import { LanesSection } from './LanesSection'
import { LimitsSection } from './LimitsSection'
import type { PaperclipWork } from './paperclip-work'
import { ActivitySection, BoundariesSection } from './RecentSections'
import { SwitchesSection } from './SwitchesSection'

/** Saves settings; resolves to whether that succeeded. */
export type SavePaperclip = (patch: Partial<PaperclipSettings>) => Promise<boolean>

interface PaperclipActivePanelProps {
  work: PaperclipWork
  connector: PaperclipConnector
  events: PaperclipEvent[]
  onChange: (connector: PaperclipConnector) => void
  onRemove: () => void
}

/** A connection at work: its facts, what the orbel may do there, and what has happened. */
export function PaperclipActivePanel({
  work,
  connector,
  events,
  onChange,
  onRemove,
}: PaperclipActivePanelProps) {
  const client = useClient()
  const save: SavePaperclip = (patch) =>
    work.run(async () => {
      onChange(await client.updatePaperclipSettings(work.orbel.id, patch))
      // The rules in force and the activity follow from the settings.
      await work.reload()
    })

  const part = { work, connector, save }
  return (
    <>
      <ConnectionSection {...part} onChange={onChange} onRemove={onRemove} />
      <SwitchesSection {...part} />
      <LimitsSection {...part} />
      <AllowlistsSection {...part} />
      {connector.ownerNotifyMode && <LanesSection {...part} />}
      <BoundariesSection connector={connector} />
      <ActivitySection events={events} />
    </>
  )
}

export interface PaperclipPartProps {
  work: PaperclipWork
  connector: PaperclipConnector
  save: SavePaperclip
}
