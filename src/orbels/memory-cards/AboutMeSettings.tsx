/*
 * Shows the cards a user keeps about themselves, with a form to add one and a list of suggestions.
 * One load fetches everything the page needs, and edits go into that loaded data through
 * `changeOwn` instead of a new fetch. A card saved by the form comes back from the client and
 * passes through `withCard`, which drops any card with the same id or the same non-empty key and
 * puts the new one last.
 */
import { useState } from 'react'
import { ABOUT_ME_PROFILE_KEYS, type MemoryCardItem } from '@/api/memory/memory-cards'
import { useClient, useCloudSignedIn } from '@/client/ClientProvider'
import { useAction } from '@/foundation/async/use-action'
import { useLoad } from '@/foundation/async/use-load'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { keyboardFocusProps } from '@/foundation/layout/keyboard-focus'
import { Placeholder } from '@/foundation/widgets/Placeholder'
import { Section } from '@/foundation/widgets/Section'
import { failReadably } from '../cloud-orbel-error-text'
import { LoadFailure } from '../LoadFailure'
import { MemoryCardList } from './MemoryCardList'
import { MAX_CARD_LENGTH } from './MemoryCardRow'
import { MemoryCardSuggestions } from './MemoryCardSuggestions'
import { memoryKeyLabel } from './memory-card-labels'
import './memory-cards.css'

/** What the user tells all orbels about themselves. */
export function AboutMeSettings() {
  const { t } = useI18n()
  const client = useClient()
  const isSignedIn = useCloudSignedIn()
  // The key is null while signed out, and the markup then shows the signed-out text in place of
  // the loading one.
  const { data, status, error, loading, reload, update } = useLoad(
    isSignedIn ? 'about-me' : null,
    async () => {
      // The three requests run side by side, and one that fails fails the whole load, so the page
      // never holds just some of the lists. The single catch below covers them all.
      const loads = Promise.all([
        client.listMemoryCardItems({ orbelId: 'user' }),
        client.listMemoryCardItems(),
        client.listMemoryCardSuggestions(),
      ])
      const [own, all, suggestions] = await loads.catch(failReadably(t, 'memory_cards.load_failed'))
      return { own, all, suggestions }
    },
  )
  // Replaces only the user's own cards; the full list and the suggestions stay as they were
  // loaded.
  const changeOwn = (change: (own: MemoryCardItem[]) => MemoryCardItem[]) =>
    update((all) => ({ ...all, own: change(all.own) }))

  return (
    <>
      <p className="m-memory-intro">{t('memory_cards.about_me.hint')}</p>
      {!isSignedIn && <Placeholder>{t('memory_cards.signed_out')}</Placeholder>}
      {isSignedIn && status === 'unknown' && (
        <Placeholder>{t('orbels.details.loading')}</Placeholder>
      )}
      {status === 'failed' && (
        <LoadFailure error={error} retrying={loading} onRetry={() => void reload()} />
      )}
      {data && (
        <>
          <AddCard onAdded={(item) => changeOwn((own) => withCard(own, item))} />
          <Section>
            <MemoryCardList items={data.own} allowVisibility={false} onItemsChange={changeOwn} />
          </Section>
          {data.suggestions.length > 0 && (
            <Section title={t('memory_cards.suggestions.title')}>
              <MemoryCardSuggestions suggestions={data.suggestions} items={data.all} />
            </Section>
          )}
        </>
      )}
    </>
  )
}

/** There is one card for each question about the user: the newer one stays. */
const withCard = (items: MemoryCardItem[], added: MemoryCardItem): MemoryCardItem[] => [
  ...items.filter(({ id, key }) => id !== added.id && !(added.key && key === added.key)),
  added,
]

/**
 * Keeps the draft to itself and hands up only the card that the client returned, so the list gets
 * the saved item and not the typed one.
 */
function AddCard({ onAdded }: { onAdded: (item: MemoryCardItem) => void }) {
  const { t } = useI18n()
  const client = useClient()
  const [text, setText] = useState('')
  const [key, setKey] = useState('')
  // `text` and `key` keep the values they had when the action started, even if the fields change
  // while it waits. That is what the later comparisons rely on.
  const adding = useAction(async () => {
    // Without a chosen question the `key` field is left out altogether, rather than sent as an
    // empty string.
    const item = { content: text.trim(), ...(key && { key }) }
    // A failed save throws here, so nothing is added and the draft stays in the fields for another
    // try.
    onAdded(await client.addAboutMeItem(item).catch(failReadably(t, 'memory_cards.save_failed')))
    // Who writes on meanwhile has begun the next one.
    setText((now) => (now === text ? '' : now))
    // Judged apart from the text: if only the question was changed during the save, the text is
    // cleared and the new question stays.
    setKey((now) => (now === key ? '' : now))
  })

  return (
    <form
      className="m-memory-add"
      onSubmit={(event) => {
        // Keeps the browser from sending the form itself, which would load the page anew. Text
        // made of blanks alone is not sent.
        event.preventDefault()
        if (text.trim()) void adding.run()
      }}
    >
      <input
        className="m-input"
        maxLength={MAX_CARD_LENGTH}
        aria-label={t('memory_cards.about_me.placeholder')}
        placeholder={t('memory_cards.about_me.placeholder')}
        value={text}
        onChange={({ target }) => setText(target.value)}
        {...keyboardFocusProps()}
      />
      <select
        className="m-input"
        aria-label={t('memory_cards.about_me.add')}
        value={key}
        onChange={({ target }) => setKey(target.value)}
      >
        <option value="">{t('memory_cards.about_me.key_none')}</option>
        {ABOUT_ME_PROFILE_KEYS.map((option) => (
          <option key={option} value={option}>
            {memoryKeyLabel(t, option)}
          </option>
        ))}
      </select>
      <button type="submit" className="m-button is-primary" disabled={adding.busy || !text.trim()}>
        {t('memory_cards.about_me.add')}
      </button>
      {adding.error && (
        <p role="alert" className="m-field-hint is-error">
          {adding.error}
        </p>
      )}
    </form>
  )
}
