/*
 * Draws a button for a pack inside a reply and, once tapped, the viewer over it. usePack turns the
 * index path and the chat's files into the title, files and header data that the card shows. The
 * picture is chosen by coverOf and loaded by PackThumb, while the number of comments comes from
 * the pack's comments file.
 */
import { useState } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import type { TurnArtifact } from '@/foundation/records/chat-records'
import { IconFolder } from '@/foundation/widgets/icons'
import { packFileKind } from '../delivery/delivered-file-kinds'
import { usePackCommentCount } from './comments/PackCommentsPane'
import { resolvePackLink } from './files'
import type { PackHost } from './host'
import { usePackMediaUrl } from './loading'
import { type Pack, usePack } from './use-pack'
import { PackViewer } from './viewer/PackViewer'
import './entries.css'

interface PackCardProps {
  host: PackHost
  /** The pack's index file. */
  index: { path: string }
  /** What the link to the pack said. */
  label: string
  /** All files of the chat. */
  artifacts: TurnArtifact[]
}

/** A pack within a reply; it opens when tapped. */
export function PackCard({ host, index, label, artifacts }: PackCardProps) {
  const { t } = useI18n()
  // The viewer is mounted only while this is true, so its own state, such as an open comments
  // pane, starts afresh each time.
  const [isOpen, setIsOpen] = useState(false)
  const pack = usePack(host, index.path, artifacts)
  const { dir, items, meta, tree } = pack
  const commentCount = usePackCommentCount(host, tree.comments)
  // A link that merely repeats the index file's name says nothing about the pack. The title is
  // then taken from the header or, without one there, from the pack: the label "_index.md" becomes
  // "" and falls through to pack.title.
  const spokenLabel = label === '_index.md' ? '' : label

  return (
    <>
      <button type="button" className="m-pack-card" title={dir} onClick={() => setIsOpen(true)}>
        <PackThumb host={host} file={coverOf(pack, artifacts)} />
        <span className="m-pack-card-texts">
          <span className="m-pack-card-kicker">
            {t('pack.label')}
            {host.reviewJobs.has(dir) && <PackReviewBadge />}
          </span>
          <span className="m-pack-card-title">{meta.title ?? (spokenLabel || pack.title)}</span>
          {meta.summary && <span className="m-pack-card-summary">{meta.summary}</span>}
          <span className="m-pack-card-meta">
            {t('pack.files', { count: items.length })}
            {commentCount > 0 && ` · ${t('pack.comments_count', { count: commentCount })}`}
          </span>
        </span>
      </button>
      {isOpen && (
        <PackViewer
          host={host}
          indexPath={index.path}
          artifacts={artifacts}
          onClose={() => setIsOpen(false)}
        />
      )}
    </>
  )
}

export function PackReviewBadge() {
  const { t } = useI18n()
  return <span className="m-tag is-accent">{t('pack.review_badge')}</span>
}

/** The picture that the pack names, else its first one. */
function coverOf({ dir, items, meta }: Pack, artifacts: TurnArtifact[]): TurnArtifact | undefined {
  // Null equals no path, so a pack without a named cover goes straight on to its first image.
  const named = meta.cover ? resolvePackLink(dir, meta.cover) : null
  // A cover that is named but not among the chat's files also falls back to the first image.
  // Without any image the result is undefined, and the thumb shows a folder.
  return (
    artifacts.find(({ path }) => path === named) ??
    items.find(({ file }) => packFileKind(file) === 'image')?.file
  )
}

function PackThumb({ host, file }: { host: PackHost; file: TurnArtifact | undefined }) {
  // The folder stands in for as long as there is no address. When the picture fails to load, the
  // image's error event calls retry.
  const { value: url, retry } = usePackMediaUrl(host, file)
  return (
    <span className="m-pack-thumb">
      {url ? <img src={url} alt="" onError={retry} /> : <IconFolder size={24} />}
    </span>
  )
}
