import { CHAT_TEXTS } from './chat-texts'
import { DESKTOP_TEXTS } from './desktop-texts'
import { addTexts } from './dictionaries'
import { JOB_TEXTS } from './job-texts'
import { MEMORY_CARD_TEXTS } from './memory-card-texts'
import { MESSENGER_TEXTS } from './messenger-texts'
import { ORBEL_TEXTS } from './orbel-texts'
import { PACK_TEXTS } from './pack-texts'
import { PAPERCLIP_TEXTS } from './paperclip-texts'
import { REQUEST_TEXTS } from './request-texts'
import { SECRETS_TEXTS } from './secrets-texts'
import { SETTINGS_TEXTS } from './settings-texts'
import { VAULT_TEXTS } from './vault-texts'

/** All that nobody reads before the sign-in. */
export const SCREEN_TEXTS = {
  ...CHAT_TEXTS,
  ...DESKTOP_TEXTS,
  ...JOB_TEXTS,
  ...MEMORY_CARD_TEXTS,
  ...MESSENGER_TEXTS,
  ...ORBEL_TEXTS,
  ...PACK_TEXTS,
  ...PAPERCLIP_TEXTS,
  ...REQUEST_TEXTS,
  ...SECRETS_TEXTS,
  ...SETTINGS_TEXTS,
  ...VAULT_TEXTS,
}

addTexts(SCREEN_TEXTS)
