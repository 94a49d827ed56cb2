/*
 * Builds the object that opens files for one chat screen, keeps it while the core, its store and
 * the translation stay the same, and runs its closeAll when the open chat changes or the screen
 * goes.
 */
import { useEffect, useMemo } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { useOwnStore, useStore } from '@/foundation/state/store'
import type { ChatScreenCore } from '../state/chat-screen-core'
import { createFileOpening, type FileOpening, NOTHING_OPEN, type OpenFiles } from './file-opening'

/** For `FileLayers`, which shows what is open. */
export function useFileOpening(core: ChatScreenCore): FileOpening {
  const { t } = useI18n()
  const store = useOwnStore<OpenFiles>(() => NOTHING_OPEN)
  const files = useMemo(() => createFileOpening(core, store, t), [core, store, t])

  // Null outside a conversation, so going home counts as a change even if selectedId stays as it
  // was.
  const openId = useStore(core.store, ({ inChat, selectedId }) => (inChat ? selectedId : null))
  // biome-ignore lint/correctness/useExhaustiveDependencies: whenever another chat opens, or none
  useEffect(() => files.closeAll, [files, openId])
  return files
}
