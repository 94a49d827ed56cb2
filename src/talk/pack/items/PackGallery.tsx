import { useRef } from 'react'
import type { TurnArtifact } from '@/foundation/records/chat-records'
import { IconFile } from '@/foundation/widgets/icons'
import { packFileKind, packItemKind } from '@/talk/delivery/delivered-file-kinds'
import { useInViewOnce } from '@/talk/images/use-near-viewport'
import { parseFrontMatter } from '@/vault/text/front-matter'
import type { PackHost } from '../host'
import { usePackMediaUrl, usePackText } from '../loading'
import { PackMarkdown } from '../PackMarkdown'
import type { PackFlatItem, PackGroup } from '../tree'
import { PackItemTitle } from './PackCaption'
import './items.css'

interface PackGalleryProps {
  host: PackHost
  group: PackGroup<TurnArtifact>
  items: PackFlatItem<TurnArtifact>[]
  onOpen: (path: string) => void
}

/** All files of a pack beside each other, group by group. */
export const PackGallery = ({ host, group: root, items, onOpen }: PackGalleryProps) =>
  groupsOf(root).map(({ group, trail }) => {
    const own = items.filter((item) => item.group === group)
    const isDescribed = group !== root && group.index
    if (own.length === 0 && !isDescribed) return null
    return (
      <section key={group.dir} className="m-pack-section">
        {group !== root && (
          <>
            <h3>{trail.join(' / ')}</h3>
            <PackGroupNote host={host} group={group} />
          </>
        )}
        {own.length > 0 && (
          <ul className="m-pack-grid">
            {own.map((item) => (
              <li key={item.file.path}>
                <PackGalleryTile host={host} item={item} onOpen={onOpen} />
              </li>
            ))}
          </ul>
        )}
      </section>
    )
  })

interface TrailedGroup {
  group: PackGroup<TurnArtifact>
  trail: string[]
}

const groupsOf = (group: PackGroup<TurnArtifact>, trail: string[] = []): TrailedGroup[] => [
  { group, trail },
  ...group.children.flatMap((child) =>
    child.type === 'group' ? groupsOf(child, [...trail, child.title]) : [],
  ),
]

function PackGroupNote({ host, group }: Pick<PackGalleryProps, 'host' | 'group'>) {
  const { value = '' } = usePackText(host, group.index)
  const note = parseFrontMatter(value).body.trim()
  return note && <PackMarkdown content={note} />
}

interface PackGalleryTileProps {
  host: PackHost
  item: PackFlatItem<TurnArtifact>
  onOpen: (path: string) => void
}

/** Loads nothing until the user is about to see it. */
function PackGalleryTile({ host, item, onOpen }: PackGalleryTileProps) {
  const tile = useRef<HTMLButtonElement>(null)
  const isNear = useInViewOnce(tile)
  const { file } = item
  return (
    <button
      ref={tile}
      type="button"
      className="m-pack-tile"
      title={item.name}
      onClick={() => onOpen(file.path)}
    >
      <span className="m-pack-tile-media">
        <TilePicture host={host} file={file} isNear={isNear} />
      </span>
      <span className="m-pack-tile-title">
        {isNear ? <PackItemTitle host={host} item={item} /> : item.title}
      </span>
    </button>
  )
}

function TilePicture({
  host,
  file,
  isNear,
}: {
  host: PackHost
  file: TurnArtifact
  isNear: boolean
}) {
  const kind = packFileKind(file)
  const isPicture = kind === 'image' || kind === 'video'
  const { value: url, retry } = usePackMediaUrl(host, file, isPicture && isNear)
  if (!url) return <IconFile kind={packItemKind(file)} size={32} />
  if (kind === 'image') return <img src={url} alt="" draggable={false} onError={retry} />
  // The very first frame of many films is black.
  return <video src={`${url}#t=0.1`} preload="metadata" muted playsInline onError={retry} />
}
