import { errorText } from '@/foundation/async/error-text'
import type { Translate } from '@/foundation/i18n/translate'

const MAX_CHARS = 80

/** Why nothing was understood, as far as that helps the user. */
export function voiceErrorText(error: unknown, t: Translate): string {
  const text = errorText(error).trim()
  if (/permission|notallowed|麦克风/i.test(text)) return t('chat.voice.permission_denied')
  const isTechnical = /websocket|credential|network|failed|asr|^error\b/i.test(text)
  return !text || isTechnical || text.length > MAX_CHARS ? t('chat.voice.error') : text
}
