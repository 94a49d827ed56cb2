import { type ReactNode, type RefObject, useEffect, useRef, useState } from 'react'
import { useLatest } from '@/foundation/async/use-latest'
import { ModalDialog } from '@/foundation/dialogs/ModalDialog'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import type { TurnArtifact } from '@/foundation/records/chat-records'
import { Banner } from '@/foundation/widgets/Banner'
import { PackCommentsPane, usePackCommentCount } from '../comments/PackCommentsPane'
import { isArtboardPack, isNewerPack } from '../files'
import type { PackHost } from '../host'
import { PackCurrentItem } from '../items/PackCurrentItem'
import { PackGallery } from '../items/PackGallery'
import { PackMarkdown } from '../PackMarkdown'
import { type Pack, usePack } from '../use-pack'
import { PackHeader } from './PackHeader'
import { PackNavigation, PackOutline } from './PackOutline'
import { usePackPlace } from './use-pack-place'
import './viewer.css'
import '@/talk/pack/items/items.css'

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
  const viewer = useRef<HTMLDivElement>(null)
  const latestHost = useLatest(host)
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each pack that opens
  useEffect(() => latestHost.current.onRefresh?.(), [indexPath])

  const pack = usePack(host, indexPath, artifacts)
  const { dir, items, meta, title, tree } = pack
  const place = usePackPlace(pack)
  const { current, isGallery } = place
  usePackKeys(viewer, isGallery ? null : place.step)
  const [showsComments, setShowsComments] = useState(false)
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

/** What a pack says of itself, and below it the files when they are shown there. */
function PackOverview({ pack, children }: { pack: Pack; children?: ReactNode }) {
  const { t } = useI18n()
  const { meta, isLoading, hasHeaderError, introduction, items } = pack
  return (
    <div className="m-pack-overview">
      {hasHeaderError && <Banner tone="warning">{t('pack.header_error')}</Banner>}
      {isNewerPack(meta) && <Banner>{t('pack.spec_newer', { spec: meta.spec ?? '' })}</Banner>}
      {isLoading && <p className="m-pack-note">{t('pack.loading')}</p>}
      {introduction && <PackMarkdown content={introduction} />}
      {items.length > 0 ? children : <p className="m-pack-note">{t('pack.empty')}</p>}
    </div>
  )
}

const STEPS: Record<string, 1 | -1> = {
  ArrowDown: 1,
  ArrowRight: 1,
  j: 1,
  ArrowUp: -1,
  ArrowLeft: -1,
  k: -1,
}

const isIn = (target: EventTarget | null, fields: string) =>
  target instanceof HTMLElement && (target.isContentEditable || target.matches(fields))

/** Leafs through the pack with the keyboard, unless something else lies over it. */
function usePackKeys(
  viewer: RefObject<HTMLElement | null>,
  step: ((by: 1 | -1) => void) | null,
): void {
  const latest = useLatest(step)
  useEffect(() => {
    // A choice that was tapped is made; one that was reached by Tab goes on taking keys.
    let wasTapped = false
    const onPointerDown = () => {
      wasTapped = true
    }
    const onKeyDown = (event: KeyboardEvent) => {
      if (event.key === 'Tab') wasTapped = false
      const fields = wasTapped ? 'input:not([type=radio]), textarea' : 'input, textarea'
      const by = STEPS[event.key]
      const isShortcut = event.metaKey || event.ctrlKey || event.altKey
      const isCovered = viewer.current?.closest('[inert]')
      if (!by || !latest.current || isShortcut || isCovered || isIn(event.target, fields)) return
      event.preventDefault()
      latest.current(by)
    }
    const stop = new AbortController()
    window.addEventListener('pointerdown', onPointerDown, { capture: true, signal: stop.signal })
    window.addEventListener('keydown', onKeyDown, stop)
    return () => stop.abort()
  }, [viewer, latest])
}
