import type { TextTable } from './text-table'

/** Said where a module of the app is still to come. */
export const COMING_TEXTS = {
  'mobile.coming.cloud_desktop': [
    'The settings of your cloud desktop will be here.',
    '云端桌面的设置会在这里。',
  ],
} as const satisfies TextTable
