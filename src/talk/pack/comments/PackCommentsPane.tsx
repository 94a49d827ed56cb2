/*
 * Shows the stored comments of a pack above the form for new ones. The comments file is loaded as
 * text and parsed into a list, which the pane filters by the current file and the exported counter
 * merely counts. Stored comments name files relative to the pack's folder, so the current path is
 * cut to that form before it is compared or given to the form.
 */
import { useMemo, useState } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import type { TurnArtifact } from '@/foundation/records/chat-records'
import { SegmentedControl } from '@/foundation/widgets/SegmentedControl'
import type { ReviewPackRef } from '../files'
import type { PackHost } from '../host'
import { usePackText } from '../loading'
import { PackMarkdown } from '../PackMarkdown'
import type { PackFlatItem } from '../tree'
import { type PackComment, parsePackComments } from './comments'
import { PackCommentForm } from './PackCommentForm'
import './comments.css'

function usePackComments(host: PackHost, file: TurnArtifact | undefined) {
  const { value, loading } = usePackText(host, file)
  // A file that is absent or not loaded yet is read as empty text, which gives an empty list.
  // Parsing is repeated only when the text changes.
  const comments = useMemo(() => parsePackComments(value ?? '').comments, [value])
  return { comments, loading }
}

/**
 * A hook, as it loads the file itself, so it must be called at each render. It gives 0 until the
 * text is there.
 */
export const usePackCommentCount = (host: PackHost, file: TurnArtifact | undefined): number =>
  usePackComments(host, file).comments.length

interface PackCommentsPaneProps {
  host: PackHost
  dir: string
  title: string
  commentsFile: TurnArtifact | undefined
  /** The file that is shown, if any. */
  current: PackFlatItem<TurnArtifact> | undefined
  /** Takes a path relative to the pack's folder. */
  onSelectFile: (path: string) => void
  /** The job that waits for the user to look at this pack. */
  reviewJob: ReviewPackRef | undefined
  /** Closes the whole viewer. */
  onClose: () => void
}

/** What was said about a pack, and room to say more. */
export function PackCommentsPane(props: PackCommentsPaneProps) {
  const { t } = useI18n()
  // A host without postComments still shows the list, with a note in place of the form.
  const { host, dir, commentsFile, current, onSelectFile } = props
  const { comments, loading } = usePackComments(host, commentsFile)
  const [filter, setFilter] = useState<'all' | 'current'>('all')
  // Cuts off the folder and the slash after it: with the folder "a/p", four characters go and
  // "a/p/b/c.md" becomes "b/c.md". The file must therefore lie within that folder.
  const currentFile = current?.file.path.slice(dir.length + 1)
  // When no file is shown, all comments are listed even if 'current' was chosen, and the choice
  // takes effect again with the next file.
  const isFiltered = filter === 'current' && currentFile !== undefined
  // Comments about the whole pack have no file, so they drop out while the filter is on.
  const listed = isFiltered ? comments.filter(({ file }) => file === currentFile) : comments

  return (
    <aside className="m-pack-comments" aria-label={t('pack.comments')}>
      <header>
        <h3>{t('pack.comments')}</h3>
        <SegmentedControl
          label={t('pack.comments')}
          options={[
            { value: 'all', label: t('pack.filter_all') },
            { value: 'current', label: t('pack.filter_current') },
          ]}
          value={isFiltered ? 'current' : 'all'}
          disabled={!current}
          onChange={setFilter}
        />
      </header>
      <div className="m-pack-comment-list">
        {listed.length === 0 && (
          <p className="m-pack-note">{t(loading ? 'pack.loading' : 'pack.comments_empty')}</p>
        )}
        {listed.map((comment, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: comments are only ever added at the end
          <StoredComment key={index} comment={comment} onSelectFile={onSelectFile} />
        ))}
      </div>
      {host.postComments ? (
        <PackCommentForm
          host={host}
          dir={dir}
          title={props.title}
          currentFile={currentFile}
          currentTitle={current?.title}
          reviewJob={props.reviewJob}
          onClose={props.onClose}
        />
      ) : (
        <p className="m-pack-note">{t('pack.comment_unavailable')}</p>
      )}
    </aside>
  )
}

interface StoredCommentProps {
  /**
   * Parts missing from a comment's heading leave gaps here: "10:00 · Mia" has no file and so no
   * button, while "10:00" alone also leaves the author empty.
   */
  comment: PackComment
  /**
   * Gets the path as the comment's heading gives it, with no check here that such a file exists.
   */
  onSelectFile: (path: string) => void
}

const StoredComment = ({
  comment: { author, time, file, body },
  onSelectFile,
}: StoredCommentProps) => (
  <article className="m-pack-comment">
    <p className="m-pack-comment-head">
      <b>{author}</b> {time}
    </p>
    {file && (
      <button type="button" className="m-tag is-accent" onClick={() => onSelectFile(file)}>
        {file}
      </button>
    )}
    <PackMarkdown content={body} />
  </article>
)
