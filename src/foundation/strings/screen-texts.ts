import { addTexts } from './dictionaries'
import { CHAT_TEXTS } from './screens/chat-texts'
import { DESKTOP_TEXTS } from './screens/desktop-texts'
import { JOB_TEXTS } from './screens/job-texts'
import { MEMORY_CARD_TEXTS } from './screens/memory-card-texts'
import { MESSENGER_TEXTS } from './screens/messenger-texts'
import { ORBEL_TEXTS } from './screens/orbel-texts'
import { PACK_TEXTS } from './screens/pack-texts'
import { PAPERCLIP_TEXTS } from './screens/paperclip-texts'
import { REQUEST_TEXTS } from './screens/request-texts'
import { SECRETS_TEXTS } from './screens/secrets-texts'
import { SETTINGS_TEXTS } from './screens/settings-texts'
import { VAULT_TEXTS } from './screens/vault-texts'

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
