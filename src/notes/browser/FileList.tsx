import { useRef } from 'react'
import { Virtualizer } from 'virtua'
import type { VaultListEntry } from './folder-entries'
import { VaultFileRow } from './VaultFileRow'

/** As high as a row without marks: the scroll bar is right before any other was measured. */
const ROW_PX = 60

interface FileListProps {
  entries: readonly VaultListEntry[]
  /** The open note or file, where it stands beside the list. */
  selectedPath: string | undefined
  maxSyncFileBytes: number
  onOpen: (entry: VaultListEntry) => void
  onMore: (entry: VaultListEntry) => void
}

/** The rows of a folder. Only those near the window exist: folders hold thousands of notes. */
export function FileList({ entries, selectedPath, ...row }: FileListProps) {
  const scroller = useRef<HTMLDivElement>(null)
  return (
    <div ref={scroller} className="m-vault-list">
      <Virtualizer data={entries} scrollRef={scroller} itemSize={ROW_PX} bufferSize={800}>
        {(entry) => (
          <VaultFileRow
            key={entry.path}
            entry={entry}
            isSelected={entry.path === selectedPath}
            {...row}
          />
        )}
      </Virtualizer>
    </div>
  )
}
