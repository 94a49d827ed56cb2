/*
 * Lists an orbel's memory files by group and shows the content of the one that is picked. The
 * selected path is the only state here: it marks the row, fills the heading, decides whether the
 * reader or a placeholder appears, and sets a class on the container. The list comes ready from
 * the parent, while a file's content is loaded only once it is opened.
 */
import { useLayoutEffect, useState } from 'react'
import type { CloudOrbelMemoryFile } from '@/api/orbels/cloud-orbel-mind'
import { useClient } from '@/client/ClientProvider'
import { useLoad } from '@/foundation/async/use-load'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { pushOverlayBackHandler } from '@/foundation/layout/back-handlers'
import { useTimeFormat } from '@/foundation/time/use-time-format'
import { formatBytes } from '@/foundation/values/byte-sizes'
import { Banner } from '@/foundation/widgets/Banner'
import { IconButton } from '@/foundation/widgets/IconButton'
import { IconChevronLeft, IconChevronRight } from '@/foundation/widgets/icons'
import { Placeholder } from '@/foundation/widgets/Placeholder'
import { Row } from '@/foundation/widgets/Row'
import { Section } from '@/foundation/widgets/Section'
import { failReadably } from '../cloud-orbel-error-text'

/**
 * The order here is the order on the screen, and each name also completes a text key for its
 * heading. A file of a group that is not named here is not listed.
 */
const GROUPS = ['memory', 'journal', 'side', 'scratch'] as const

/** On a phone an open file takes the place of the list; elsewhere they stand side by side. */
const ONE_COLUMN = '(max-width: 639px)'

interface MemoryFilesTabProps {
  orbelId: string
  files: CloudOrbelMemoryFile[]
}

/** What an orbel has written down, to read. */
export function MemoryFilesTab({ orbelId, files }: MemoryFilesTabProps) {
  const { t } = useI18n()
  const format = useTimeFormat()
  const [selected, setSelected] = useState<string | null>(null)

  // In one column the open file covers the list, so going back should first close the file. With
  // both side by side there is nothing to uncover, and no handler is pushed.
  useLayoutEffect(() => {
    if (!selected || !window.matchMedia(ONE_COLUMN).matches) return
    // What the push returns is the effect's cleanup, which React runs when the selection changes
    // or the tab goes away.
    return pushOverlayBackHandler(() => {
      setSelected(null)
      return true
    })
  }, [selected])

  const aboutFile = ({ size, mtimeMs, merged }: CloudOrbelMemoryFile) => {
    // Three cases: undefined means that merging doesn't apply and adds nothing, while true and
    // false each get a word of their own.
    const state = merged === undefined ? null : merged ? 'merged' : 'unmerged'
    // Empty parts are dropped before joining, so a file without a merge state ends after its date
    // and not with a loose dot.
    return [
      formatBytes(size),
      format.dateTime(mtimeMs),
      state && t(`orbels.details.memory.${state}`),
    ]
      .filter(Boolean)
      .join(' · ')
  }

  return (
    <div className={`m-orbel-memory ${selected ? 'has-file' : ''}`}>
      <div className="m-orbel-memory-list">
        {GROUPS.map((group) => {
          const listed = files.filter((file) => file.group === group)
          // The memory group stays even when empty, to say that nothing is there; the other groups
          // vanish.
          if (listed.length === 0 && group !== 'memory') return null
          return (
            <Section key={group} title={t(`orbels.details.memory.group_${group}`)}>
              {listed.length === 0 && (
                <p className="m-orbel-none">{t('orbels.details.memory.empty')}</p>
              )}
              {listed.map((file) => (
                <div
                  key={file.relativePath}
                  className={file.relativePath === selected ? 'is-selected' : undefined}
                >
                  <Row
                    title={file.relativePath}
                    detail={aboutFile(file)}
                    end={<IconChevronRight />}
                    onClick={() => setSelected(file.relativePath)}
                  />
                </div>
              ))}
            </Section>
          )
        })}
      </div>
      <div className="m-orbel-memory-file">
        <div className="m-orbel-file-heading">
          <IconButton
            className="m-orbel-file-back"
            label={t('orbels.details.tab.memory')}
            onClick={() => setSelected(null)}
          >
            <IconChevronLeft size={20} />
          </IconButton>
          <h3>{selected ?? t('orbels.details.memory.preview')}</h3>
        </div>
        {selected ? (
          <MemoryFile key={selected} orbelId={orbelId} path={selected} />
        ) : (
          <Placeholder>{t('orbels.details.memory.pick')}</Placeholder>
        )}
      </div>
    </div>
  )
}

/**
 * The parent gives it the path as its key, so another file mounts a new reader and the text of the
 * last one can't linger under the new heading.
 */
function MemoryFile({ orbelId, path }: { orbelId: string; path: string }) {
  const { t } = useI18n()
  const client = useClient()
  // The path is also the key of the load, while the orbel's id is not part of it.
  const { data, status, error } = useLoad(path, () =>
    client
      .readCloudOrbelMemoryFile(orbelId, path)
      .catch(failReadably(t, 'orbels.details.memory.read_failed')),
  )
  if (status === 'unknown') return <Placeholder>{t('orbels.details.loading')}</Placeholder>
  // The parts don't exclude each other: a shortened file shows its notice above the text, and an
  // error can stand above content that is already there.
  return (
    <>
      {data?.truncated && <Banner>{t('orbels.details.memory.truncated')}</Banner>}
      {error && <Banner tone="danger">{error}</Banner>}
      {data && <p className="m-orbel-soul">{data.content}</p>}
    </>
  )
}
