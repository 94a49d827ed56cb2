/*
 * Loads the market's list through the shared client and draws a button for each program. A press
 * stores that program's `pkg`, and the dialog stays mounted for as long as it is set. Closing the
 * dialog clears it and loads the list again, so that the tags, which are worked out from
 * `installed`, follow what was done there. A failed load puts a banner with a retry button above
 * the grid.
 */
import { useState } from 'react'
import { useLoad } from '@/foundation/async/use-load'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { Banner } from '@/foundation/widgets/Banner'
import { Placeholder } from '@/foundation/widgets/Placeholder'
import { useMiniprogServices } from '../miniprog-services'
import type { MarketItem, MiniprogHostKind } from '../service/records'
import { useMiniprogT } from '../texts/use-miniprog-t'
import { MiniprogMarketDialog } from './MarketDialog'
import './market.css'

interface MiniprogMarketGridProps {
  host: MiniprogHostKind
  onOpen: (pkg: string) => void
}

/** The programs that anybody can install. Offered on desktop hosts only. */
export function MiniprogMarketGrid({ host, onOpen }: MiniprogMarketGridProps) {
  const { client } = useMiniprogServices()
  const t = useMiniprogT()
  const isChinese = useI18n().locale.resolved === 'zh'
  const { data: items, error, reload } = useLoad('miniprog-market', client.marketList)
  const [openPkg, setOpenPkg] = useState<string | null>(null)

  // An error gets past this line even without a list, otherwise the retry button could not be
  // reached. Items that are there beside an error stay visible and can be opened.
  if (!items && !error) return <Placeholder>{t('miniprog.loading')}</Placeholder>
  return (
    <>
      {error && (
        <Banner
          tone="danger"
          action={
            <button type="button" className="m-button is-small" onClick={() => void reload()}>
              {t('miniprog.retry')}
            </button>
          }
        >
          {error}
        </Banner>
      )}
      {items?.length === 0 && <Placeholder>{t('miniprog.market.empty')}</Placeholder>}
      <ul className="m-program-grid">
        {items?.map((item) => {
          // A text key or undefined, not the text itself; undefined draws no tag.
          const badge = badgeOf(item)
          return (
            <li key={item.pkg} className="m-program">
              <button type="button" className="m-program-main" onClick={() => setOpenPkg(item.pkg)}>
                <span className="m-market-icon">{item.icon}</span>
                <span className="m-program-texts">
                  <span className="m-program-name">{item.name}</span>
                  <span className="m-program-about">
                    {isChinese ? item.tagline : item.taglineEn}
                  </span>
                  <span className="m-program-facts">
                    {t('miniprog.market.official')} · v{item.version}
                    {badge && <span className="m-tag is-accent">{t(badge)}</span>}
                  </span>
                </span>
              </button>
            </li>
          )
        })}
      </ul>
      {openPkg && (
        <MiniprogMarketDialog
          pkg={openPkg}
          host={host}
          onClose={() => {
            setOpenPkg(null)
            void reload()
          }}
          onOpen={onOpen}
        />
      )}
    </>
  )
}

/**
 * An update outranks the installed tag: a copy with both `update` and `fromMarket` gives
 * has_update. Copies with neither flag give undefined, so a program can be installed and still
 * carry no tag.
 */
function badgeOf({ installed }: MarketItem) {
  if (installed.some(({ update }) => update)) return 'miniprog.market.has_update'
  return installed.some(({ fromMarket }) => fromMarket) ? 'miniprog.market.installed' : undefined
}
