import type { TextTable } from './text-table'

export const ENGLISH: Record<string, string> = {}
export const CHINESE: Record<string, string> = {}
/** What takes the place of the English text when the thing counted is one. */
export const ENGLISH_ONE: Record<string, string> = {}

/** Texts come with the screens that speak them. */
export function addTexts(table: TextTable): void {
  for (const [key, [english, chinese, englishOne]] of Object.entries(table)) {
    ENGLISH[key] = english
    CHINESE[key] = chinese
    if (englishOne) ENGLISH_ONE[key] = englishOne
  }
}
