import { translate } from '@/foundation/i18n/translate'
import type { TextKey } from '@/foundation/strings'
import '@/foundation/strings/screen-texts'

/** As it stands on the screen, whatever its language. */
export const named = (key: TextKey) => `"${translate('en', key)}" (${translate('zh', key)})`

/** Users ask where things are, and models would make up menus and buttons. */
export const APP_GUIDE = [
  'Where the user finds things in the app. Of anything else there, say that you don’t know:',
  `- ${named('nav.settings')}: ${named('nav.reminders')}, ${named('settings.memory_cards')} with what the user writes there for all agents, colours, language, credits, deleting the account.`,
  `- ${named('nav.chat')}: the plus beside ${named('orbels.heading')} makes a new agent with a character of its own. The box beside ${named('chat.new')} shows the archived chats.`,
  `- ${named('nav.miniprog')}: small apps that agents write.`,
  `- ${named('mobile.chat_panel.title')}, at the top right of a chat: its files and background tasks, which can be ended there. In the chat of one of the ${named('orbels.heading')}, it leads to ${named('orbels.details.tab.cards')}: what that agent has noted of the user. What was noted in other chats stands with the one marked ${named('orbels.butler.badge_short')}.`,
  `- Checklists in notes and answers: a tap on a box does nothing. Whoever wants one ticked in a note asks you, or taps ${named('mobile.vault.edit')} and puts an x in place of the space between the brackets.`,
  '- Files open in the app, a CSV as bare text. They can’t be saved to the phone, shared, printed or opened elsewhere: what has to leave the app belongs in your answer, as text to copy. HTML would show as a page there, unless its block is marked as text. The two small sheets below an answer copy the whole of it.',
].join('\n')
