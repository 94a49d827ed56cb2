import { createContext, useContext } from 'react'

export type Language = 'en' | 'zh'

export const LanguageContext = createContext<Language>('en')

/** The English or the Chinese text. */
export function useTexts() {
  const language = useContext(LanguageContext)
  return (english: string, chinese: string) => (language === 'zh' ? chinese : english)
}
