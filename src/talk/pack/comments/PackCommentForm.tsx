/*
 * Lets the user write comments on a pack, collect them as drafts, and save them or hand them on.
 * The form itself only keeps whether a comment is about the file or the whole pack; text, drafts
 * and sending belong to usePackReview. The chosen scope goes into that hook and is fixed for a
 * comment once it becomes a draft.
 */
import { type KeyboardEvent, useState } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { belongsToInputMethod } from '@/foundation/layout/input-method'
import { IconButton } from '@/foundation/widgets/IconButton'
import { IconClose } from '@/foundation/widgets/icons'
import { SegmentedControl } from '@/foundation/widgets/SegmentedControl'
import type { ReviewPackRef } from '../files'
import type { PackHost } from '../host'
import { usePackReview } from './use-pack-review'

interface PackCommentFormProps {
  host: PackHost
  dir: string
  title: string
  /** The file that is shown, relative to the pack's folder. */
  currentFile: string | undefined
  currentTitle: string | undefined
  /**
   * With a waiting job the last button works even when nothing is written, so the user can let the
   * job go on without a comment.
   */
  reviewJob: ReviewPackRef | undefined
  /**
   * Called when comments are handed on without a job to resume, before the host gets the draft of
   * a message.
   */
  onClose: () => void
}

export function PackCommentForm({
  host,
  dir,
  title,
  currentFile,
  currentTitle,
  reviewJob,
  onClose,
}: PackCommentFormProps) {
  const { t } = useI18n()
  const [isAboutFile, setIsAboutFile] = useState(true)
  // With no file shown a comment is about the whole pack, whatever was chosen. The choice itself
  // stays, so it holds again once a file is shown.
  const file = isAboutFile ? currentFile : undefined
  // Text still in the field is saved along with the drafts and takes the scope of that moment. A
  // draft added for "a.md" stays with "a.md" even if the user has since gone on to "b.md".
  const review = usePackReview({ host, dir, title, file, reviewJob, onClose })
  // A failed save leaves drafts and text in place, as they are removed only after the host has
  // answered. While busy, the field is read-only and the buttons are disabled.
  const { drafts, text, isBusy, isEmpty, notice } = review

  const onKeyDown = (event: KeyboardEvent) => {
    // Enter alone stays a line break in the text field.
    const isSendKey = event.key === 'Enter' && (event.metaKey || event.ctrlKey)
    // An Enter that belongs to the input method, such as one that confirms composed characters,
    // must not add a half-written comment.
    const isAdding = isSendKey && !belongsToInputMethod(event.nativeEvent)
    // Needs no check of its own: add ignores blank text and does nothing while a save is running.
    if (isAdding) review.add()
    // Escape must not close the pack under a comment that is being written.
    if (isAdding || event.key === 'Escape') event.preventDefault()
  }

  return (
    <div className="m-pack-comment-form">
      {drafts.length > 0 && (
        <ul className="m-pack-drafts" aria-label={t('pack.comment_pending')}>
          {drafts.map((draft) => (
            <li key={draft.id}>
              <span className="m-tag">{draft.file ?? t('pack.comment_scope_pack')}</span>
              <p>{draft.text}</p>
              <IconButton
                label={t('pack.comment_remove')}
                disabled={isBusy}
                onClick={() => review.remove(draft.id)}
              >
                <IconClose size={16} />
              </IconButton>
            </li>
          ))}
        </ul>
      )}
      <SegmentedControl
        label={t('pack.comments')}
        options={[
          {
            value: 'file',
            label: currentTitle
              ? t('pack.comment_scope_file', { name: currentTitle })
              : t('pack.comment_scope_file_none'),
          },
          { value: 'pack', label: t('pack.comment_scope_pack') },
        ]}
        value={file ? 'file' : 'pack'}
        disabled={!currentFile}
        onChange={(scope) => setIsAboutFile(scope === 'file')}
      />
      <textarea
        className="m-input"
        rows={3}
        value={text}
        readOnly={isBusy}
        placeholder={t('pack.comment_placeholder')}
        aria-label={t('pack.comment_placeholder')}
        onChange={(event) => review.setText(event.target.value)}
        onKeyDown={onKeyDown}
      />
      <div className="m-pack-comment-actions">
        <button
          type="button"
          className="m-button is-small is-quiet"
          disabled={!text.trim() || isBusy}
          onClick={review.add}
        >
          {t('pack.comment_add')}
        </button>
        <button
          type="button"
          className="m-button is-small"
          disabled={isEmpty || isBusy}
          onClick={review.save}
        >
          {t('pack.comment_save')}
        </button>
        <button
          type="button"
          className="m-button is-small is-primary"
          disabled={isBusy || (isEmpty && !reviewJob)}
          onClick={review.handOn}
        >
          {t(reviewJob ? 'pack.comment_continue' : 'pack.comment_handoff')}
        </button>
      </div>
      {reviewJob && <p className="m-pack-note">{t('pack.review_waiting')}</p>}
      {notice && (
        <p className="m-pack-note" role="status">
          {notice}
        </p>
      )}
    </div>
  )
}
