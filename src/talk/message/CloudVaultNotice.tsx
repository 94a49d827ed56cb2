import { useEffect, useState } from 'react'
import { useClient } from '@/client/ClientProvider'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import type { ToolExecution } from '@/foundation/records/chat-records'
import { asPlainObject, nonEmptyTrimmed, parseJson } from '@/foundation/values/json-values'
import type { SyncStatus } from '@/vault/status/facts'

const NAMED_PATHS = 3

/** Why notes that an agent changed in the cloud are not here yet. */
function cloudVaultNoticeMode({ mode, policy }: SyncStatus) {
  if (mode === 'none') return 'sync_off'
  return policy?.level === 'blocked' ? 'sync_blocked' : 'syncing'
}

function nameSome(paths: string[]): string {
  const named = paths.slice(0, NAMED_PATHS).join(', ')
  const more = paths.length - NAMED_PATHS
  return more > 0 ? `${named} +${more}` : named
}

export function CloudVaultNotice({ paths }: { paths: string[] }) {
  const { t } = useI18n()
  const client = useClient()
  const [status, setStatus] = useState<SyncStatus | null>(null)

  useEffect(() => {
    const stop = client.onVaultSyncStatusChanged(setStatus)
    client.getVaultSyncStatus().then(
      (current) => setStatus((newer) => newer ?? current),
      () => undefined,
    )
    return stop
  }, [client])

  if (!status) return null
  const mode = cloudVaultNoticeMode(status)
  return (
    <div className={`m-vault-notice is-${mode}`} role="note">
      {t(`chat.cloud_vault.${mode}`, { paths: nameSome(paths) })}
      {mode === 'syncing' && (
        <button
          type="button"
          className="m-button is-small is-quiet"
          disabled={status.state === 'syncing'}
          onClick={() => void client.vaultSyncNow()}
        >
          {t('chat.cloud_vault.sync_now')}
        </button>
      )}
    </div>
  )
}

const CHANGING_TOOLS = [
  'vault.write',
  'vault.edit',
  'vault.restore',
  'vault.delete',
  'vault.rename',
]

/** Older chats name the tools of the notes by another word. */
const currentName = (toolName: string) => toolName.replace(/^kb\./, 'vault.')

const argumentsOf = ({ arguments: text = '' }: ToolExecution) =>
  asPlainObject(parseJson(text)) ?? {}

function changedPath(tool: ToolExecution): string | undefined {
  const name = currentName(tool.toolName)
  if (tool.status !== 'success' || !CHANGING_TOOLS.includes(name)) return undefined
  const { path, to, newPath } = argumentsOf(tool)
  return nonEmptyTrimmed(name === 'vault.rename' ? (to ?? newPath) : path)?.replace(/^\/+/, '')
}

/** The notes that a reply wrote, moved or deleted. Mini programs need no sync to be here. */
export function changedVaultPaths(executions: ToolExecution[]): string[] {
  const paths = executions.flatMap((tool) => changedPath(tool) || [])
  return [...new Set(paths.filter((path) => !path.startsWith('miniprog/')))]
}
