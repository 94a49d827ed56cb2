/*
 * Draws one pack in a sheet dialog, with a header, an outline, a main area and an optional
 * comments pane. The pack is read through usePack, and the viewer itself keeps just the chosen
 * mode, the selected path and which side parts are open. From these each render works out the
 * mode, the index and the current item, and the main area shows that item or, without one, the
 * overview. Outline, gallery, comments, keys and step buttons all move through the pack by setting
 * the selected path, some of them along with the mode.
 */
import { useEffect, useRef, useState } from 'react'
import { useLatest } from '@/foundation/async/use-latest'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import type { TurnArtifact } from '@/foundation/records/chat-records'
import { IconButton } from '@/foundation/widgets/IconButton'
import { IconChatBubble, IconClose, IconList } from '@/foundation/widgets/icons'
import { ModalDialog } from '@/foundation/widgets/ModalDialog'
import { SegmentedControl } from '@/foundation/widgets/SegmentedControl'
import { PackCommentsPane, usePackCommentCount } from './PackCommentsPane'
import { PackCurrentItem } from './PackCurrentItem'
import { PackGallery } from './PackGallery'
import { PackOutline } from './PackOutline'
import { PackOverview } from './PackOverview'
import type { PackHost } from './pack-host'
import {
  currentPackIndex,
  defaultPackMode,
  isArtboardPack,
  PACK_VIEW_MODES,
  type PackMode,
  stepPackIndex,
} from './pack-modes'
import { usePack } from './use-pack'
import { usePackKeys } from './use-pack-keys'
import './pack.css'

interface PackViewerProps {
  host: PackHost
  /** Of the pack's index file. */
  indexPath: string
  /** All files of the chat. */
  artifacts: TurnArtifact[]
  onClose: () => void
}

/** Shows one pack over the whole app: to look through, and to comment on. */
export function PackViewer({ host, indexPath, artifacts, onClose }: PackViewerProps) {
  const { t } = useI18n()
  const viewer = useRef<HTMLDivElement>(null)
  // Lets the refresh effect below call the host of the latest render without listing it as a
  // dependency, so a new host object doesn't trigger another refresh.
  const latestHost = useLatest(host)
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each pack that opens
  useEffect(() => latestHost.current.onRefresh?.(), [indexPath])

  const pack = usePack(host, indexPath, artifacts)
  const { dir, items, meta, title, tree } = pack
  // Null until the user or an action picks a mode. Till then the mode follows the pack's meta, so
  // it can still change when the meta does.
  const [chosenMode, setChosenMode] = useState<PackMode | null>(null)
  // Holds a path and not an index: the index is looked up again in each render, so the selection
  // stays with its file when items are added or reordered.
  const [selectedPath, setSelectedPath] = useState<string | null>(null)
  const [showsComments, setShowsComments] = useState(false)
  const [showsOutline, setShowsOutline] = useState(false)
  // Counted here and not in the pane, because the header shows the number while the pane is
  // closed.
  const commentCount = usePackCommentCount(host, tree.comments)

  const isArtboard = isArtboardPack(meta)
  const mode = chosenMode ?? defaultPackMode(meta)
  const isGallery = mode === 'gallery'
  // The gallery has no current item, whatever path is selected. With -1, items[-1] is undefined,
  // and the main area falls to PackOverview with the gallery inside it.
  const index = isGallery ? -1 : currentPackIndex(items, selectedPath, mode)
  // Can be undefined, which marks the overview as current in the outline. Its path and updatedAt
  // together form the key of PackCurrentItem, so a newer version of the same file mounts afresh
  // instead of keeping the state of the old one.
  const current = items[index]

  // A choice from the outline also closes the outline, which may lie over the content. The mode
  // stays as it is, so callers coming from the gallery must change it themselves.
  const select = (path: string) => {
    setSelectedPath(path)
    setShowsOutline(false)
  }
  const step = (by: 1 | -1) => {
    // When the new index has no item, as in an empty pack, the selection stays untouched. Unlike
    // select, a step leaves an open outline open.
    const next = items[stepPackIndex(index, by, items.length)]
    if (next) setSelectedPath(next.file.path)
  }
  // Null switches the keys off in the gallery, where there is no current item to step from.
  usePackKeys(viewer, isGallery ? null : step)

  const showOverview = () => {
    // Both the path and the mode are reset: without a selected path, the index is left to what
    // currentPackIndex gives for 'browse'.
    setSelectedPath(null)
    setShowsOutline(false)
    setChosenMode('browse')
  }
  const showFile = (relativePath: string) => {
    // Paths from the comments pane are relative to the pack's folder, while items carry full ones:
    // 'a.html' in a pack at 'out/demo' becomes 'out/demo/a.html'.
    const path = `${dir}/${relativePath}`
    // A comment may name a file that is not among the items; the click then does nothing, and the
    // present view stays.
    if (!items.some(({ file }) => file.path === path)) return
    select(path)
    // In the gallery the index is forced to -1, so the selected file would not appear without
    // leaving that mode. Other modes are kept.
    if (isGallery) setChosenMode(isArtboard ? 'sequence' : 'browse')
  }

  return (
    <ModalDialog
      kind="sheet"
      level="viewer"
      label={title}
      className="m-pack-viewer"
      onClose={onClose}
    >
      <div ref={viewer} className="m-pack-shell">
        <header className="m-pack-header">
          {!isGallery && (
            <IconButton
              className="m-pack-outline-toggle"
              label={t('pack.tree')}
              aria-expanded={showsOutline}
              onClick={() => setShowsOutline(!showsOutline)}
            >
              <IconList size={20} />
            </IconButton>
          )}
          <div className="m-pack-heading" title={dir}>
            <h2>{title}</h2>
            {meta.summary && <p>{meta.summary}</p>}
          </div>
          {isArtboard && (
            <div className="m-pack-modes">
              <SegmentedControl
                label={t('pack.label')}
                options={[...PACK_VIEW_MODES, 'browse' as const].map((value) => ({
                  value,
                  label: t(`pack.layout.${value}`),
                }))}
                value={mode}
                onChange={setChosenMode}
              />
            </div>
          )}
          <button
            type="button"
            className="m-pack-comments-toggle"
            aria-label={t('pack.comments')}
            aria-pressed={showsComments}
            onClick={() => setShowsComments(!showsComments)}
          >
            <IconChatBubble size={20} />
            <span className="m-pack-comments-label">{t('pack.comments')}</span>
            {commentCount > 0 && <span>{commentCount}</span>}
          </button>
          <IconButton label={t('pack.close')} onClick={onClose}>
            <IconClose size={20} />
          </IconButton>
        </header>

        {!isGallery && (
          <nav
            className={`m-pack-outline ${showsOutline ? 'is-open' : ''}`}
            aria-label={t('pack.tree')}
          >
            <button
              type="button"
              className="m-pack-outline-item"
              aria-current={!current}
              onClick={showOverview}
            >
              {t('pack.overview')}
            </button>
            <PackOutline group={tree} currentPath={current?.file.path} onSelect={select} />
          </nav>
        )}
        {showsOutline && (
          <button
            type="button"
            className="m-pack-outline-backdrop"
            tabIndex={-1}
            aria-hidden="true"
            onClick={() => setShowsOutline(false)}
          />
        )}

        <main className="m-pack-main">
          {current ? (
            <PackCurrentItem
              key={`${current.file.path}@${current.file.updatedAt}`}
              host={host}
              item={current}
              index={index}
              total={items.length}
              isSheet={mode === 'sheet'}
              showChips={isArtboard}
              onStep={step}
            />
          ) : (
            <PackOverview pack={pack}>
              {isGallery && (
                <PackGallery
                  host={host}
                  group={tree}
                  items={items}
                  onOpen={(path) => {
                    // Path and mode are set in the same event, so React draws them together, and
                    // the sequence opens at the tile that was chosen.
                    select(path)
                    setChosenMode('sequence')
                  }}
                />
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
            onSelectFile={showFile}
            reviewJob={host.reviewJobs.get(dir)}
            onClose={onClose}
          />
        )}
      </div>
    </ModalDialog>
  )
}
