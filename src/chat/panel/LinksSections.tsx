/*
 * Draws one folding section for each link group, with a row for each page that shows its label and
 * host and passes the full address on when clicked.
 */
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { hostNameOf } from '@/foundation/values/host-name'
import { FoldingSection } from '@/foundation/widgets/FoldingSection'
import { LINK_GROUP_LABEL_KEYS, type LinkGroup } from './message-links'
import { PanelItem } from './PanelSection'

/** The web pages that the replies name, by how they were found. */
export function LinksSections({
  groups,
  onOpen,
}: {
  groups: LinkGroup[]
  onOpen: (url: string) => void
}) {
  const { t } = useI18n()
  // An empty list draws nothing at all, not even a heading. The address is the row's key, so it
  // must be unique within its group.
  return groups.map(({ category, items }) => (
    <FoldingSection key={category} title={t(LINK_GROUP_LABEL_KEYS[category])} count={items.length}>
      {items.map(({ label, url }) => (
        <PanelItem
          key={url}
          label={label}
          detail={hostNameOf(url)}
          title={url}
          onClick={() => onOpen(url)}
        />
      ))}
    </FoldingSection>
  ))
}
