import { useState } from 'react'
import type { MemoryCardItem } from '@/api/memory/memory-cards'
import { useClient } from '@/client/ClientProvider'
import { useAction } from '@/foundation/async/use-action'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { keyboardFocusProps } from '@/foundation/layout/keyboard-focus'
import { useTimeFormat } from '@/foundation/time/use-time-format'
import { IconButton } from '@/foundation/widgets/IconButton'
import { IconDots } from '@/foundation/widgets/icons'
import { failReadably } from '../cloud-orbel-error-text'
import { CardHistory } from './CardHistory'
import { memoryKeyLabel } from './memory-card-labels'

export const MAX_CARD_LENGTH = 280

/** As a `ref`: whoever edits a text goes on at its end. */
function writeAtEnd(field: HTMLTextAreaElement | null): void {
  if (!field) return
  field.setSelectionRange(field.value.length, field.value.length)
  field.scrollTop = field.scrollHeight
}

interface MemoryCardRowProps {
  item: MemoryCardItem
  /** Whether the user may decide who else reads it. */
  allowVisibility: boolean
  onChanged: (item: MemoryCardItem) => void
  onRemoved: (id: string) => void
}

/** One fact, and behind the dots what can be done with it. */
export function MemoryCardRow({ item, allowVisibility, onChanged, onRemoved }: MemoryCardRowProps) {
  const { t } = useI18n()
  const client = useClient()
  const [isOpen, setIsOpen] = useState(false)
  const [draft, setDraft] = useState<string | null>(null)
  const [showsHistory, setShowsHistory] = useState(false)
  const [isArmed, setIsArmed] = useState(false)
  const action = useAction((act: () => Promise<unknown>) =>
    act().catch(failReadably(t, 'memory_cards.save_failed')),
  )

  const change = (patch: Partial<MemoryCardItem>) =>
    action.run(async () => onChanged(await client.updateMemoryCardItem(item.id, patch)))

  async function saveDraft(): Promise<void> {
    const content = draft?.trim()
    const isSaved = !content || content === item.content || (await change({ content }))
    // Words that were added meanwhile are still to be saved.
    if (isSaved) setDraft((now) => (now === draft ? null : now))
  }

  const remove = () =>
    void action.run(async () => {
      await client.deleteMemoryCardItem(item.id)
      onRemoved(item.id)
    })

  const mayChangeVisibility =
    allowVisibility && item.block === 'peer' && !item.sensitive && item.origin !== 'inferred'
  const isPrivate = item.visibility === 'private'
  const button = { type: 'button', disabled: action.busy } as const

  return (
    <li className="m-memory-card">
      {draft === null ? (
        <div className="m-memory-card-view">
          <div>
            <CardText item={item} />
            <CardMarks item={item} />
          </div>
          <IconButton
            label={t('common.more')}
            aria-expanded={isOpen}
            onClick={() => setIsOpen(!isOpen)}
          >
            <IconDots size={20} />
          </IconButton>
        </div>
      ) : (
        <form
          className="m-memory-card-edit"
          onSubmit={(event) => {
            event.preventDefault()
            void saveDraft()
          }}
        >
          <textarea
            ref={writeAtEnd}
            className="m-input"
            rows={2}
            maxLength={MAX_CARD_LENGTH}
            aria-label={t('memory_cards.edit')}
            // biome-ignore lint/a11y/noAutofocus: the user has just asked to write here
            autoFocus
            value={draft}
            onChange={({ target }) => setDraft(target.value)}
            {...keyboardFocusProps()}
          />
          <div className="m-memory-card-actions">
            <button {...button} type="submit" className="m-button is-small is-primary">
              {t('memory_cards.save')}
            </button>
            <button {...button} className="m-button is-small" onClick={() => setDraft(null)}>
              {t('memory_cards.cancel')}
            </button>
          </div>
        </form>
      )}

      {isOpen && draft === null && (
        <div className="m-memory-card-actions">
          <button {...button} className="m-button is-small" onClick={() => setDraft(item.content)}>
            {t('memory_cards.edit')}
          </button>
          {mayChangeVisibility && (
            <button
              {...button}
              className="m-button is-small"
              onClick={() => void change({ visibility: isPrivate ? 'shared' : 'private' })}
            >
              {t(isPrivate ? 'memory_cards.make_shared' : 'memory_cards.make_private')}
            </button>
          )}
          {item.orbelId && (
            <button
              {...button}
              className="m-button is-small"
              aria-expanded={showsHistory}
              onClick={() => setShowsHistory(!showsHistory)}
            >
              {t('memory_cards.history')}
            </button>
          )}
          {/* Two buttons: the second half of a double tap must not confirm what the first one asked. */}
          {isArmed ? (
            <button
              {...button}
              key="confirm"
              className="m-button is-small is-danger"
              // biome-ignore lint/a11y/noAutofocus: it takes the place of the one just pressed
              autoFocus
              // On an iPhone a press takes the focus off any button, and this one would go before the tap.
              onMouseDown={(event) => event.preventDefault()}
              onClick={remove}
              onBlur={() => setIsArmed(false)}
            >
              {t('memory_cards.delete_confirm')}
            </button>
          ) : (
            <button
              {...button}
              key="delete"
              className="m-button is-small is-danger is-quiet"
              onClick={() => setIsArmed(true)}
            >
              {t('memory_cards.delete')}
            </button>
          )}
        </div>
      )}
      {action.error && (
        <p role="alert" className="m-field-hint is-error">
          {action.error}
        </p>
      )}
      {isOpen && showsHistory && <CardHistory key={item.updatedAt} itemId={item.id} />}
    </li>
  )
}

function CardText({ item }: { item: MemoryCardItem }) {
  const { t } = useI18n()
  const label = memoryKeyLabel(t, item.key)
  return (
    <p className="m-memory-card-text">
      {label && <span>{label}</span>}
      {item.content}
    </p>
  )
}

function CardMarks({ item }: { item: MemoryCardItem }) {
  const { t } = useI18n()
  const format = useTimeFormat()
  const marks = [
    item.visibility === 'private' && item.block === 'peer' && t('memory_cards.badge.private'),
    item.origin === 'inferred' && t('memory_cards.badge.inferred'),
    item.sensitive && t('memory_cards.badge.sensitive'),
    item.lockedByUser && t('memory_cards.badge.locked'),
  ]
  return (
    <p className="m-memory-card-marks">
      {marks.map(
        (mark) =>
          mark && (
            <span key={mark} className="m-tag">
              {mark}
            </span>
          ),
      )}
      {format.dateTime(item.updatedAt)}
    </p>
  )
}
