import { memo } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { formatBytes } from '@/foundation/values/byte-sizes'
import { IconButton } from '@/foundation/widgets/IconButton'
import { IconDots } from '@/foundation/widgets/icons'
import { isAutoSyncableFileSize } from '@/vault/cycle/rules/content-rules'
import { isSyncConflictPath } from '@/vault/cycle/rules/path-rules'
import { builtinVaultFolderClass } from '@/vault/files/builtin-vault-folders'
import { vaultDisplayName } from '@/vault/files/vault-paths'
import { longPressProps } from '../long-press'
import { EntryIcon } from './EntryIcon'
import type { VaultListEntry } from './folder-entries'

interface VaultFileRowProps {
  entry: VaultListEntry
  isSelected: boolean
  maxSyncFileBytes: number
  onOpen: (entry: VaultListEntry) => void
  onMore: (entry: VaultListEntry) => void
}

export const VaultFileRow = memo(function VaultFileRow({
  entry,
  isSelected,
  maxSyncFileBytes,
  onOpen,
  onMore,
}: VaultFileRowProps) {
  const { t } = useI18n()
  const { path, name, isDirectory, size, remoteMissing } = entry
  const stem = vaultDisplayName(name, isDirectory)
  const marker = isDirectory ? builtinVaultFolderClass(path) : ''
  return (
    <div className={`m-vault-file-item${isSelected ? ' is-selected' : ''}${marker}`}>
      <button
        type="button"
        className="m-vault-file-open"
        aria-current={isSelected || undefined}
        onClick={() => onOpen(entry)}
        {...longPressProps(() => onMore(entry))}
      >
        <EntryIcon entry={entry} />
        <span className="m-vault-file-texts">
          <span className="m-vault-file-name">
            {stem}
            <span className="m-vault-file-ending">{name.slice(stem.length)}</span>
          </span>
          {!isDirectory && (
            <span className="m-vault-file-facts">
              <span>{formatBytes(size)}</span>
              {isSyncConflictPath(path) && <span>{t('vault.sync_conflict')}</span>}
              {!isAutoSyncableFileSize(size, maxSyncFileBytes) && (
                <span>{t('vault.oversized_not_synced')}</span>
              )}
              {remoteMissing && <span className="is-danger">{t('vault.remote_missing')}</span>}
            </span>
          )}
        </span>
      </button>
      <IconButton label={t('common.more')} onClick={() => onMore(entry)}>
        <IconDots />
      </IconButton>
    </div>
  )
})
