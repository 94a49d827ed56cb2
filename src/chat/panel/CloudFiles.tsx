import { useState } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import type { ArtifactMirrorItem } from '@/foundation/records/chat-records'
import { FoldingSection } from '@/foundation/widgets/FoldingSection'
import { PackPanelList, topLevelPackIndexes } from '@/talk/pack/PackPanelList'
import { PackViewer } from '@/talk/pack/PackViewer'
import { usePackHost } from '@/talk/pack/pack-host'
import { useCloudPackHost } from '../files/cloud-pack-host'
import type { ChatScreen } from '../screen/chat-screen'
import { CloudFilesSection } from './CloudFilesSection'

interface CloudFilesProps {
  screen: ChatScreen
  files: ArtifactMirrorItem[]
  onOpen: (file: ArtifactMirrorItem) => void
}

/** The packs of a cloud chat, and all its files. */
export function CloudFiles({ screen, files, onOpen }: CloudFilesProps) {
  const { t } = useI18n()
  const host = usePackHost(useCloudPackHost(screen.core, screen))
  const [openPack, setOpenPack] = useState<string | null>(null)
  const packCount = topLevelPackIndexes(files).length
  return (
    <>
      {host && packCount > 0 && (
        <FoldingSection title={t('pack.panel_title')} count={packCount}>
          <PackPanelList host={host} artifacts={files} onOpen={setOpenPack} />
        </FoldingSection>
      )}
      <CloudFilesSection files={files} onOpen={onOpen} onOpenPack={host && setOpenPack} />
      {host && openPack && (
        <PackViewer
          host={host}
          indexPath={openPack}
          artifacts={files}
          onClose={() => setOpenPack(null)}
        />
      )}
    </>
  )
}
