/*
 * Stacks the notes on a pack's state, its introduction and whatever the caller passes as children.
 * The caller thus decides how files are listed, while this component decides whether they are.
 */
import type { ReactNode } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { Banner } from '@/foundation/widgets/Banner'
import { PackMarkdown } from './PackMarkdown'
import { isNewerPack } from './pack-modes'
import type { Pack } from './use-pack'
import './pack-files.css'

/** What a pack says of itself, and below it the files when they are shown there. */
export function PackOverview({ pack, children }: { pack: Pack; children?: ReactNode }) {
  const { t } = useI18n()
  // A faulty header or a newer spec only adds a banner; the introduction and the files still
  // follow. Without items the children are dropped and a note takes their place.
  const { meta, isLoading, hasHeaderError, introduction, items } = pack
  return (
    <div className="m-pack-overview">
      {hasHeaderError && <Banner tone="warning">{t('pack.header_error')}</Banner>}
      {isNewerPack(meta) && <Banner>{t('pack.spec_newer', { spec: meta.spec ?? '' })}</Banner>}
      {isLoading && <p className="m-pack-note">{t('pack.loading')}</p>}
      {introduction && <PackMarkdown content={introduction} />}
      {items.length > 0 ? children : <p className="m-pack-note">{t('pack.empty')}</p>}
    </div>
  )
}
