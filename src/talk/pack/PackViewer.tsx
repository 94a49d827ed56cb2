/*
 * Puts the header, navigation, main area and comments of one pack into a dialog. usePack supplies
 * the content and usePackPlace says where the user is in it; both are handed down, so that all
 * parts agree on the current file. The main area shows that file or, without one, the overview
 * with a gallery or an outline below. Paths are full ones here, except those that come from
 * comments, which go through showNamedFile.
 */
import { useEffect, useRef, useState } from 'react'
import { useLatest } from '@/foundation/async/use-latest'
import type { TurnArtifact } from '@/foundation/records/chat-records'
import { ModalDialog } from '@/foundation/widgets/ModalDialog'
import { PackCommentsPane, usePackCommentCount } from './PackCommentsPane'
import { PackCurrentItem } from './PackCurrentItem'
import { PackGallery } from './PackGallery'
import { PackHeader } from './PackHeader'
import { PackNavigation } from './PackNavigation'
import { PackOutline } from './PackOutline'
import { PackOverview } from './PackOverview'
import type { PackHost } from './pack-host'
import { isArtboardPack } from './pack-modes'
import { usePack } from './use-pack'
import { usePackKeys } from './use-pack-keys'
import { usePackPlace } from './use-pack-place'
import './pack.css'

interface PackViewerProps {
  host: PackHost
  /** Of the pack's index file. */
  indexPath: string
  /** All files of the chat. */
  artifacts: TurnArtifact[]
  /**
   * Shared by the dialog, the header and the comments pane, so each of them closes the whole
   * viewer.
   */
  onClose: () => void
}

/** Shows one pack over the whole app: to look through, and to comment on. */
export function PackViewer({ host, indexPath, artifacts, onClose }: PackViewerProps) {
  const viewer = useRef<HTMLDivElement>(null)
  // The refresh reads the host from here, so a new host object does not start another one; only a
  // different index path does.
  const latestHost = useLatest(host)
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each pack that opens
  useEffect(() => latestHost.current.onRefresh?.(), [indexPath])

  const pack = usePack(host, indexPath, artifacts)
  const { dir, items, meta, title, tree } = pack
  const place = usePackPlace(pack)
  // The item's key joins path and time of change, so a file that was rewritten while shown is
  // mounted anew and keeps no state from its old content. A file opened from the gallery is shown
  // in the mode 'sequence'.
  const { current, isGallery } = place
  // The keys get no step function in the gallery.
  usePackKeys(viewer, isGallery ? null : place.step)
  // The pane is unmounted when hidden. Its filter is lost with it, but drafts are kept outside the
  // components and come back.
  const [showsComments, setShowsComments] = useState(false)
  // Counted here as well as in the pane, since the header needs the number while the pane is
  // closed.
  const commentCount = usePackCommentCount(host, tree.comments)

  return (
    <ModalDialog
      kind="sheet"
      level="viewer"
      label={title}
      className="m-pack-viewer"
      onClose={onClose}
    >
      <div ref={viewer} className="m-pack-shell">
        <PackHeader
          pack={pack}
          place={place}
          commentCount={commentCount}
          showsComments={showsComments}
          onToggleComments={() => setShowsComments(!showsComments)}
          onClose={onClose}
        />
        <PackNavigation pack={pack} place={place} />
        <main className="m-pack-main">
          {current ? (
            <PackCurrentItem
              key={`${current.file.path}@${current.file.updatedAt}`}
              host={host}
              item={current}
              index={place.index}
              total={items.length}
              isSheet={place.mode === 'sheet'}
              showChips={isArtboardPack(meta)}
              onStep={place.step}
            />
          ) : (
            <PackOverview pack={pack}>
              {isGallery ? (
                <PackGallery
                  host={host}
                  group={tree}
                  items={items}
                  onOpen={(path) => place.showFile(path, 'sequence')}
                />
              ) : (
                <div className="m-pack-overview-files">
                  <PackOutline group={tree} onSelect={place.showFile} />
                </div>
              )}
            </PackOverview>
          )}
        </main>
        {showsComments && (
          <PackCommentsPane
            host={host}
            dir={dir}
            title={title}
            commentsFile={tree.comments}
            current={current}
            onSelectFile={place.showNamedFile}
            reviewJob={host.reviewJobs.get(dir)}
            onClose={onClose}
          />
        )}
      </div>
    </ModalDialog>
  )
}
