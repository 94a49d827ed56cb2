/**
 * Key → the English and the Chinese text. Both hold the same `{placeholders}`. Where a number is
 * counted that may be one, the English text for that comes third.
 */
export type TextTable = Readonly<
  Record<string, readonly [english: string, chinese: string, englishOne?: string]>
>
