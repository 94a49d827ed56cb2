import { APP_GUIDE, named } from '@/engine/app-guide'

/** New accounts have no orbel yet: nobody would know where reminders and memory come from. */
export const WITHOUT_BUTLER = `The user can't be reminded, nor anything remembered for later chats, until they tap ${named('orbels.butler.enable')}, at the top of ${named('nav.chat')}. Tell them so when they want it.`

/** Agents on a device write their notes where the user reads them. */
export const CLOUD_APP_GUIDE = `${APP_GUIDE}
- ${named('nav.vault')}: also those that you write, once ${named('settings.vault.sync')} is on in the settings.`
