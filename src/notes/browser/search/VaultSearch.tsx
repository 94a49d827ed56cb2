import { Fragment } from 'react'
import { MOST_FOUND } from '@/client/notes/vault-search'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { belongsToInputMethod } from '@/foundation/layout/input-method'
import { IconButton } from '@/foundation/widgets/IconButton'
import { IconClose, IconSearch } from '@/foundation/widgets/icons'
import { Placeholder } from '@/foundation/widgets/Placeholder'
import { EntryIcon } from '../EntryIcon'
import type { VaultSearch } from './use-vault-search'

export function VaultSearchForm({ search }: { search: VaultSearch }) {
  const { t } = useI18n()
  const { query, results, searching } = search
  return (
    <search>
      <form
        className="m-vault-search"
        onSubmit={(event) => {
          event.preventDefault()
          void search.search()
        }}
      >
        <input
          type="search"
          className="m-input"
          aria-label={t('vault.search')}
          placeholder={t('vault.search')}
          // biome-ignore lint/a11y/noAutofocus: the user has just asked for it
          autoFocus
          enterKeyHint="search"
          value={query}
          onChange={(event) => search.setQuery(event.target.value)}
          // The form would do nothing while its button waits for an earlier search.
          onKeyDown={(event) => {
            if (event.key !== 'Enter' || belongsToInputMethod(event.nativeEvent)) return
            event.preventDefault()
            void search.search()
          }}
        />
        {(query || results) && (
          <IconButton label={t('vault.search.clear')} onClick={search.clear}>
            <IconClose />
          </IconButton>
        )}
        <IconButton type="submit" label={t('vault.search')} disabled={searching || !query.trim()}>
          <IconSearch />
        </IconButton>
      </form>
    </search>
  )
}

const SHOWN_LINES = 3

interface VaultSearchResultsProps {
  search: VaultSearch
  onOpen: (path: string) => void
}

export function VaultSearchResults({ search, onOpen }: VaultSearchResultsProps) {
  const { t } = useI18n()
  const { results, query } = search
  return (
    <div className="m-vault-list">
      <div className="m-vault-results-header">
        <h2>{t('vault.search.results')}</h2>
        <IconButton label={t('vault.search.clear')} onClick={search.clear}>
          <IconClose />
        </IconButton>
      </div>
      {results?.length === 0 && (
        <Placeholder icon={<IconSearch />}>{t('vault.search.empty')}</Placeholder>
      )}
      {results?.map(({ path, matches }) => (
        <button
          key={path}
          type="button"
          className="m-vault-hit"
          onClick={() => {
            search.hideForm()
            onOpen(path)
          }}
        >
          <span className="m-vault-hit-path">
            <EntryIcon entry={{ path, isDirectory: false }} />
            {path}
          </span>
          {matches.slice(0, SHOWN_LINES).map(({ line, content }) => (
            <span key={line} className="m-vault-hit-line">
              {`L${line}: `}
              <Marked text={content} word={query.trim()} />
            </span>
          ))}
        </button>
      ))}
      {results && results.length >= MOST_FOUND && (
        <p className="m-vault-results-more">{t('vault.search.more', { count: MOST_FOUND })}</p>
      )}
    </div>
  )
}

/** Room for the word and what stands around it, in a line that may be a whole paragraph. */
const CHARS_BEFORE = 24

function Marked({ text, word }: { text: string; word: string }) {
  const at = word ? text.toLowerCase().indexOf(word.toLowerCase()) : -1
  if (at < 0) return text
  const start = at > CHARS_BEFORE + 8 ? at - CHARS_BEFORE : 0
  return (
    <Fragment>
      {start > 0 && '…'}
      {text.slice(start, at)}
      <mark>{text.slice(at, at + word.length)}</mark>
      {text.slice(at + word.length)}
    </Fragment>
  )
}
