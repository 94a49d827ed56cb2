import type { TextTable } from './text-table'

/** Said where a module of the app is still to come. */
export const COMING_TEXTS = {
  'mobile.coming.about_me': [
    'What your orbels remember about you will be here.',
    '奥贝记住的关于你的事会在这里。',
  ],
  'mobile.coming.reminders': [
    'The reminders that your orbels keep for you will be here.',
    '奥贝替你记着的提醒会在这里。',
  ],
  'mobile.coming.cloud_desktop': [
    'The settings of your cloud desktop will be here.',
    '云端桌面的设置会在这里。',
  ],
} as const satisfies TextTable
