/*
 * Lets the user change the chat defaults and the tool call limit, and see or clear the image
 * cache. Chat and harness settings are read from the client's stores and written back through the
 * client, so the switches follow the store and not a local copy. The cache section stands apart:
 * it loads its numbers itself and loads them again after clearing. Development builds also get the
 * image replay settings.
 */
import { useState } from 'react'
import { useClient } from '@/client/ClientProvider'
import { alertUser, ask } from '@/foundation/ask'
import { useAction } from '@/foundation/async/use-action'
import { useLoad } from '@/foundation/async/use-load'
import { IS_DEV_BUILD } from '@/foundation/build-config'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import type { ChatSettings } from '@/foundation/records/client-settings'
import { useStore } from '@/foundation/state/store'
import { formatBytes } from '@/foundation/values/byte-sizes'
import { Row } from '@/foundation/widgets/Row'
import { Section } from '@/foundation/widgets/Section'
import { ImageReplaySettings, imageReplayStrategyLabel } from './ImageReplaySettings'

/**
 * Returns plain text for use as a summary: whether titles are generated and, in a development
 * build, the replay strategy after a dot.
 */
export function ChatSummary() {
  const { t } = useI18n()
  const chat = useStore(useClient().chatSettings, (settings) => settings)
  const titles = t(chat.generateTitles ? 'settings.chat.titles_on' : 'settings.chat.titles_off')
  if (!IS_DEV_BUILD) return titles
  return `${titles} · ${imageReplayStrategyLabel(chat.imageReplayStrategy, t)}`
}

export function ChatSettingsScreen() {
  const { t } = useI18n()
  const client = useClient()
  const chat = useStore(client.chatSettings, (settings) => settings)
  const maxToolCalls = useStore(client.harnessSettings, (harness) => harness.maxToolCallsPerTurn)
  // The client is given the whole settings object, so the change is laid over the values of this
  // render; sending the change alone would leave the other fields out. ImageReplaySettings passes
  // a complete object, which fits here too.
  const saveChat = (change: Partial<ChatSettings>) =>
    void client.setChatSettings({ ...chat, ...change })
  /** Stays as it is typed until the field is left; then the field shows what counts. */
  const [typedCalls, setTypedCalls] = useState<string | null>(null)
  // Generating titles can be switched on while the client is unable to make them; the row then
  // says that a login is needed, and the switch stays usable.
  const needsLogin = chat.generateTitles && !client.canTitleChats()

  return (
    <>
      <Section>
        <Row
          title={t('settings.generate_titles')}
          detail={needsLogin ? t('mobile.settings.titles_need_login') : undefined}
          checked={chat.generateTitles}
          onClick={() => saveChat({ generateTitles: !chat.generateTitles })}
        />
        <Row
          title={t('settings.harness.max_tool_calls')}
          detail={t('settings.harness.max_tool_calls_desc')}
          end={
            <input
              type="number"
              inputMode="numeric"
              className="m-input m-settings-number"
              aria-label={t('settings.harness.max_tool_calls')}
              min={1}
              max={100}
              step={1}
              value={typedCalls ?? maxToolCalls}
              onChange={({ target }) => {
                // The raw text is kept for display while a rounded number goes to the client on
                // every change. Typing 2.6 sends 3, yet the field goes on showing 2.6 until it is
                // left; showing the stored number at once would overwrite what is being typed.
                setTypedCalls(target.value)
                void client.setHarnessSettings({
                  maxToolCallsPerTurn: Math.round(Number(target.value)),
                })
              }}
              onBlur={() => setTypedCalls(null)}
            />
          }
        />
      </Section>

      <Section title={t('settings.chat.duplex_section')}>
        <Row
          title={t('chat.free_chat')}
          detail={t('settings.chat.duplex_section_desc')}
          checked={chat.freeChatDefault}
          onClick={() => saveChat({ freeChatDefault: !chat.freeChatDefault })}
        />
        <Row
          title={t('chat.free_chat_reorder')}
          checked={chat.pairReorderDefault}
          onClick={() => saveChat({ pairReorderDefault: !chat.pairReorderDefault })}
        />
        <Row
          title={t('chat.reply_links')}
          checked={chat.showReplyLinksDefault}
          onClick={() => saveChat({ showReplyLinksDefault: !chat.showReplyLinksDefault })}
        />
      </Section>

      <ImageCacheSection />
      {IS_DEV_BUILD && <ImageReplaySettings settings={chat} onChange={saveChat} />}
    </>
  )
}

function ImageCacheSection() {
  const { t } = useI18n()
  const client = useClient()
  const usage = useLoad('image-cache', () => client.getChatMediaImageCacheStats())
  // Saying no in the dialog returns before anything is cleared. The usage is reloaded only after
  // clearing has succeeded, and both steps share one try, so a failure of either ends in the same
  // alert.
  const clear = useAction(async () => {
    if (!(await ask(t('settings.chat.image_cache_clear_confirm')))) return
    try {
      await client.clearChatMediaImageCache()
      await usage.reload()
    } catch (error) {
      await alertUser(error instanceof Error ? error.message : 'Failed to clear image cache')
    }
  })

  // Failed and unknown loads must be ruled out before `usage.data` is read. An empty cache shows
  // just the size of zero bytes; with 12 images the count follows the size, as in "… · 12".
  const usageText = () => {
    if (usage.status === 'failed') return 'N/A'
    if (usage.status === 'unknown') return '…'
    const { count, totalBytes } = usage.data
    return count > 0 ? `${formatBytes(totalBytes)} · ${count}` : formatBytes(0)
  }

  return (
    <Section title={t('settings.chat.image_cache_section')}>
      <Row
        title={t('settings.chat.image_cache_usage')}
        detail={t('settings.chat.image_cache_desc')}
        value={usageText()}
      />
      <Row
        title={t(
          clear.busy ? 'settings.chat.image_cache_clearing' : 'settings.chat.image_cache_clear',
        )}
        disabled={clear.busy}
        onClick={() => void clear.run()}
      />
    </Section>
  )
}
