/** Key → the English and the Chinese text. Both hold the same `{placeholders}`. */
export type TextTable = Readonly<Record<string, readonly [english: string, chinese: string]>>
