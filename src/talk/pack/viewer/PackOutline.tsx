import type { CSSProperties } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import type { TurnArtifact } from '@/foundation/records/chat-records'
import type { PackGroup } from '../tree'
import type { Pack } from '../use-pack'
import type { PackPlace } from './use-pack-place'

/** Leads to every file of a pack. Where there is no room beside them, it lies above them. */
export function PackNavigation({ pack, place }: { pack: Pack; place: PackPlace }) {
  const { t } = useI18n()
  const { current, isGallery, showsOutline, setShowsOutline, showFile, showOverview } = place
  return (
    <>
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
          <PackOutline group={pack.tree} currentPath={current?.file.path} onSelect={showFile} />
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
    </>
  )
}

interface PackOutlineProps {
  group: PackGroup<TurnArtifact>
  depth?: number
  currentPath?: string
  onSelect: (path: string) => void
}

/** The files of a pack as a list, with its folders. */
export const PackOutline = ({ group, depth = 0, currentPath, onSelect }: PackOutlineProps) => (
  <ul style={{ '--m-depth': depth } as CSSProperties}>
    {group.children.map((child) =>
      child.type === 'group' ? (
        <li key={child.dir}>
          <span className="m-pack-outline-group">{child.title}</span>
          <PackOutline
            group={child}
            depth={depth + 1}
            currentPath={currentPath}
            onSelect={onSelect}
          />
        </li>
      ) : (
        <li key={child.file.path}>
          <button
            type="button"
            className="m-pack-outline-item"
            title={child.name}
            aria-current={child.file.path === currentPath}
            onClick={() => onSelect(child.file.path)}
          >
            {child.title}
          </button>
        </li>
      ),
    )}
  </ul>
)
