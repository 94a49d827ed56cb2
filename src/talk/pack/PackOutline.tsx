/*
 * Draws a group of files as nested lists by calling itself for each folder inside. The current
 * path and the callback go down unchanged, so a file at any depth is marked and chosen in the same
 * way.
 */
import type { CSSProperties } from 'react'
import type { TurnArtifact } from '@/foundation/records/chat-records'
import type { PackGroup } from './pack-tree'

interface PackOutlineProps {
  group: PackGroup<TurnArtifact>
  /**
   * Left out by outside callers; it grows by one with each folder, so a file two folders down sits
   * in a list of depth 2. The styles get it as a custom property.
   */
  depth?: number
  /**
   * Compared with the full path of a file; without it no entry is marked.
   */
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
