import { ModalDialog } from '@/foundation/dialogs/ModalDialog'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { useStore } from '@/foundation/state/store'
import { IconButton } from '@/foundation/widgets/IconButton'
import { IconClose } from '@/foundation/widgets/icons'
import { COMPUTER_TEXTS, sameAccountText } from '../computer-texts'
import type { ComputerChat } from '../screen/computer-chat'
import { isOffline } from '../screen/computer-core'

/** Says over the composer that the computer can't be reached. */
export function OfflineStatus({ chat }: { chat: ComputerChat }) {
  const isShown = useStore(chat.core.store, isOffline)
  if (!isShown) return null
  return (
    <div role="status" className="m-computer-status">
      {COMPUTER_TEXTS.offline}
      <RecheckButton chat={chat} text={COMPUTER_TEXTS.tapToRecheck} look="is-small is-quiet" />
    </div>
  )
}

interface OfflineSheetProps {
  chat: ComputerChat
  accountLabel: string
  onClose: () => void
  onSwitchLocal: () => void
}

/** How to bring the computer back, or what to do without it. */
export function OfflineSheet({ chat, accountLabel, onClose, onSwitchLocal }: OfflineSheetProps) {
  const { t } = useI18n()
  return (
    <ModalDialog
      kind="sheet"
      title={COMPUTER_TEXTS.notConnected}
      titleEnd={
        <IconButton label={t('common.close')} onClick={onClose}>
          <IconClose size={20} />
        </IconButton>
      }
      onClose={onClose}
    >
      <ol className="m-computer-steps">
        <li>{sameAccountText(accountLabel)}</li>
        <li>{COMPUTER_TEXTS.turnOnRemote}</li>
      </ol>
      <div className="m-offline-actions">
        <RecheckButton chat={chat} text={COMPUTER_TEXTS.recheck} look="is-primary" />
        <button type="button" className="m-button" onClick={onSwitchLocal}>
          {COMPUTER_TEXTS.switchToLocal}
        </button>
      </div>
    </ModalDialog>
  )
}

function RecheckButton({ chat, text, look }: { chat: ComputerChat; text: string; look: string }) {
  const isRechecking = useStore(chat.core.store, (state) => state.isRechecking)
  return (
    <button
      type="button"
      className={`m-button ${look}`}
      disabled={isRechecking}
      onClick={() => void chat.recheck()}
    >
      {isRechecking ? COMPUTER_TEXTS.rechecking : text}
    </button>
  )
}
