import { useRef, useState } from 'react'
import { useClient } from '@/client/ClientProvider'
import type { VaultSearchMembers } from '@/client/notes/vault-search'
import { alertUser } from '@/foundation/ask'
import { errorText } from '@/foundation/async/error-text'
import { useI18n } from '@/foundation/i18n/I18nProvider'

export type VaultSearchHit = Awaited<ReturnType<VaultSearchMembers['vaultSearch']>>[number]

/** A search through all notes: its form, and the results, which stay when the form goes. */
export function useVaultSearch() {
  const client = useClient()
  const { t } = useI18n()
  const [isOpen, setIsOpen] = useState(false)
  const [query, setQuery] = useState('')
  const [results, setResults] = useState<VaultSearchHit[] | null>(null)
  const [searching, setSearching] = useState(false)
  const newest = useRef(0)

  function clear(): void {
    newest.current++
    setQuery('')
    setResults(null)
    setSearching(false)
  }

  async function search(): Promise<void> {
    if (!query.trim()) return clear()
    const turn = ++newest.current
    setSearching(true)
    try {
      const hits = await client.vaultSearch(query.trim())
      if (turn === newest.current) setResults(hits)
    } catch (error) {
      if (turn !== newest.current) return
      void alertUser(errorText(error) || t('vault.search.empty'))
    } finally {
      if (turn === newest.current) setSearching(false)
    }
  }

  function close(): void {
    setIsOpen(false)
    clear()
  }

  return {
    isOpen,
    isShown: isOpen || results !== null,
    toggle: () => (isOpen ? close() : setIsOpen(true)),
    hideForm: () => setIsOpen(false),
    close,
    clear,
    query,
    setQuery,
    results,
    searching,
    search,
  }
}

export type VaultSearch = ReturnType<typeof useVaultSearch>
