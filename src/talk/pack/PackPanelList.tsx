/*
 * Lists the packs of a chat as rows that report the index path when tapped. topLevelPackIndexes
 * picks and orders the index files, and each row then reads its own pack through usePack.
 */
import { useMemo } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import type { TurnArtifact } from '@/foundation/records/chat-records'
import { IconFolder } from '@/foundation/widgets/icons'
import { isPackIndexPath, packDirOfIndex } from './files'
import type { PackHost } from './host'
import { PackReviewBadge } from './PackCard'
import { usePack } from './use-pack'

/** The index files of the packs that lie in no other pack, the newest first. */
export function topLevelPackIndexes<File extends TurnArtifact>(artifacts: File[]): File[] {
  const indexes = artifacts.filter(({ path }) => isPackIndexPath(path))
  // The slash at the end keeps neighbours apart: "a/pack2" does not start with "a/pack/", but
  // "a/pack/inner" does. It also keeps a pack from counting as lying within itself.
  const dirs = indexes.map(({ path }) => `${packDirOfIndex(path)}/`)
  // Times are compared as text, so their text order must be their order in time. A pack with no
  // time gets "" and comes last.
  const changedAt = ({ updatedAt, createdAt }: File) => updatedAt || createdAt || ''
  return indexes
    .filter(({ path }) => !dirs.some((dir) => packDirOfIndex(path).startsWith(dir)))
    .sort((a, b) => changedAt(b).localeCompare(changedAt(a)))
}

interface PackPanelListProps {
  host: PackHost
  artifacts: TurnArtifact[]
  /** Called with the path of the pack's index file. */
  onOpen: (indexPath: string) => void
}

/** The packs of a chat. */
export function PackPanelList({ host, artifacts, onOpen }: PackPanelListProps) {
  const indexes = useMemo(() => topLevelPackIndexes(artifacts), [artifacts])
  return indexes.map(({ path }) => (
    <PackPanelRow key={path} host={host} indexPath={path} artifacts={artifacts} onOpen={onOpen} />
  ))
}

/**
 * A component of its own, because usePack is a hook and cannot be called in a loop whose length
 * changes.
 */
function PackPanelRow({
  host,
  indexPath,
  artifacts,
  onOpen,
}: PackPanelListProps & { indexPath: string }) {
  const { t } = useI18n()
  const { dir, items, title } = usePack(host, indexPath, artifacts)
  return (
    <button type="button" className="m-pack-row" title={dir} onClick={() => onOpen(indexPath)}>
      <IconFolder size={18} />
      <span className="m-pack-row-title">{title}</span>
      <span className="m-pack-row-meta">
        {t('pack.files', { count: items.length })}
        {host.reviewJobs.has(dir) && <PackReviewBadge />}
      </span>
    </button>
  )
}
