import { memo } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { useStore } from '@/foundation/state/store'
import { IconButton } from '@/foundation/widgets/IconButton'
import { IconClose } from '@/foundation/widgets/icons'
import { Spinner } from '@/foundation/widgets/Spinner'
import type { Composer } from '@/talk/composer/use-composer'
import { QuoteIcon } from '@/talk/message/QuoteIcon'
import '@/talk/composer/picked-images.css'
import { messageSnippet } from '../message-list/message-snippet'
import type { ChatScreenCore } from '../state/chat-screen-core'
import { quotedMessage } from '../state/chat-screen-state'

/** The message that is being answered. */
export function QuoteBar({ core }: { core: ChatScreenCore }) {
  const { t } = useI18n()
  const quoted = useStore(core.store, quotedMessage)
  if (!quoted) return null
  return (
    <div className="m-quote-bar">
      <button
        type="button"
        className="m-quote-target"
        onClick={() => core.messageRequests.notify(quoted.id)}
      >
        <QuoteIcon />
        <span>
          {t('chat.quote.replying', { text: messageSnippet(quoted, t('chat.quote.image')) })}
        </span>
      </button>
      <IconButton label={t('chat.quote.cancel')} onClick={() => core.store.set({ quote: null })}>
        <IconClose size={18} />
      </IconButton>
    </div>
  )
}

/** The images that go with the message. Their data is long: they are not drawn again for a letter. */
export const PickedImages = memo(function PickedImages({ composer }: { composer: Composer }) {
  const { t } = useI18n()
  const images = useStore(composer.store, (state) => state.images)
  const preparing = useStore(composer.store, (state) => state.preparing)
  if (images.length + preparing === 0) return null
  return (
    <ul className="m-picked-images">
      {images.map(({ mimeType, base64, fileName }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: two photos may share their name
        <li key={index}>
          <img src={`data:${mimeType};base64,${base64}`} alt={fileName || 'Attachment'} />
          <button
            type="button"
            aria-label={t('mobile.composer.remove_image')}
            onClick={() => composer.removeImage(index)}
          >
            <IconClose size={14} />
          </button>
        </li>
      ))}
      {Array.from({ length: preparing }, (_, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: they are all alike
        <li key={`preparing-${index}`}>
          <Spinner />
        </li>
      ))}
    </ul>
  )
})
