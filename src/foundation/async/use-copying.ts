import { useEffect, useState } from 'react'

const CONFIRMED_MS = 1500

/** Copies a text, and says for a moment that it is done. */
export function useCopying(text: string): { isCopied: boolean; copy: () => Promise<void> } {
  const [isCopied, setIsCopied] = useState(false)
  useEffect(() => {
    if (!isCopied) return
    const timer = setTimeout(() => setIsCopied(false), CONFIRMED_MS)
    return () => clearTimeout(timer)
  }, [isCopied])

  return {
    isCopied,
    async copy() {
      try {
        await navigator.clipboard.writeText(text)
        setIsCopied(true)
      } catch (error) {
        console.warn('The text cannot be copied:', error)
      }
    },
  }
}
