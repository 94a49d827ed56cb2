import { useMemo } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import type { TurnArtifact } from '@/foundation/records/chat-records'
import { parseFrontMatter } from '@/vault/text/front-matter'
import { metaNumber, metaText } from '../files'
import type { PackHost } from '../host'
import { usePackText } from '../loading'
import { PackMarkdown } from '../PackMarkdown'
import type { PackItem } from '../tree'

/** The note beside a file: its header describes the file, its text stands below it. */
function useCaption(host: PackHost, file: TurnArtifact | undefined) {
  const { value, loading } = usePackText(host, file)
  const caption = useMemo(() => parseFrontMatter(value ?? ''), [value])
  return { ...caption, loading }
}

interface PackItemTitleProps {
  host: PackHost
  item: PackItem<TurnArtifact>
}

export const PackItemTitle = ({ host, item }: PackItemTitleProps) =>
  metaText(useCaption(host, item.caption).data.title) ?? item.title

interface PackCaptionProps {
  host: PackHost
  file: TurnArtifact | undefined
  /** Where in a film the picture belongs. */
  showChips: boolean
}

export function PackCaption({ host, file, showChips }: PackCaptionProps) {
  const { t } = useI18n()
  const { data, body, loading } = useCaption(host, file)
  if (!file) return null
  if (loading) return <p className="m-pack-note">{t('pack.loading')}</p>

  const at = metaNumber(data.at)
  const duration = metaNumber(data.dur)
  const line = metaText(data.line)
  const chips = [
    at !== undefined && [t('pack.chip_at'), formatSeconds(at)],
    duration !== undefined && [t('pack.chip_dur'), formatSeconds(duration)],
    line !== undefined && [t('pack.chip_line'), line],
  ].filter((chip) => chip !== false)
  return (
    <div className="m-pack-caption">
      {showChips && chips.length > 0 && (
        <dl className="m-pack-chips">
          {chips.map(([name, value]) => (
            <div key={name} className="m-tag">
              <dt>{name}</dt>
              <dd>{value}</dd>
            </div>
          ))}
        </dl>
      )}
      {body.trim() && <PackMarkdown content={body} />}
    </div>
  )
}

const formatSeconds = (seconds: number) =>
  `${Number.isInteger(seconds) ? seconds : seconds.toFixed(1)}s`
