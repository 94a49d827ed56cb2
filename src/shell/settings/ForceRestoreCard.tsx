/*
 * Offers to fetch the notes from the server again by force, and reports how many were restored,
 * failed or skipped. The button asks for confirmation, runs the restore through the client, stores
 * the result text and then tells the parent through `onRestored`.
 */
import { useState } from 'react'
import { useClient } from '@/client/ClientProvider'
import { ask } from '@/foundation/ask'
import { useAction } from '@/foundation/async/use-action'
import { IS_DEV_BUILD } from '@/foundation/build-config'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { IconWarning } from '@/foundation/widgets/icons'

interface ForceRestoreCardProps {
  /** Notes without content, which the server may still have. */
  emptyFiles: number
  unlocked: boolean
  disabled: boolean
  onRestored: () => Promise<void>
}

export function ForceRestoreCard({
  emptyFiles,
  unlocked,
  disabled,
  onRestored,
}: ForceRestoreCardProps) {
  const { t } = useI18n()
  const client = useClient()
  const [result, setResult] = useState<string | null>(null)
  const restore = useAction(async () => {
    if (!(await ask(t('mobile.settings.force_restore_confirm')))) return
    // Cleared only after the user agrees, so a declined dialog leaves the last result in place
    // while a new run doesn't show the old numbers.
    setResult(null)
    const { restored, failed, skipped } = await client.vaultForceRestoreFromRemote()
    setResult(t('settings.vault.force_restore_done', { restored, failed, skipped }))
    // Awaited inside the action, so the button stays busy until the parent has finished too.
    await onRestored()
  })
  // One reason is enough to show the card: an empty note, the unlocked flag or a development
  // build. The hooks stand above this return because React needs them called in the same order on
  // each render.
  if (emptyFiles === 0 && !unlocked && !IS_DEV_BUILD) return null

  return (
    <div className={`m-card m-settings-restore ${emptyFiles > 0 ? 'is-warning' : ''}`}>
      <h2>
        {emptyFiles > 0 && <IconWarning />} {t('settings.vault.force_restore')}
      </h2>
      <p>
        {emptyFiles > 0
          ? t('settings.vault.force_restore_detected', { count: emptyFiles })
          : t('settings.vault.force_restore_desc')}
      </p>
      <button
        type="button"
        className="m-button is-wide"
        disabled={disabled || restore.busy}
        onClick={() => void restore.run()}
      >
        {t(restore.busy ? 'settings.vault.force_restore_running' : 'settings.vault.force_restore')}
      </button>
      {(restore.error ?? result) && <p role="status">{restore.error ?? result}</p>}
    </div>
  )
}
