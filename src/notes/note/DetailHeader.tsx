import type { ReactNode } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { useSplitLayout } from '@/foundation/layout/split-layout'
import { IconButton } from '@/foundation/widgets/IconButton'
import { IconChevronLeft, IconClose } from '@/foundation/widgets/icons'

interface DetailHeaderProps {
  title: string
  /** Small, below the title. */
  state?: ReactNode
  /** Absent where the side rail leads back. */
  onBack?: () => void
  children?: ReactNode
}

/** The bar above an open note or file: the way back to the list, the name, and what can be done. */
export function DetailHeader({ title, state, onBack, children }: DetailHeaderProps) {
  const { t } = useI18n()
  const isBesideList = useSplitLayout()
  return (
    <header className="m-detail-header">
      {onBack && (
        <IconButton
          label={t(isBesideList ? 'common.close' : 'mobile.link_viewer.back')}
          onClick={onBack}
        >
          {isBesideList ? <IconClose size={22} /> : <IconChevronLeft size={22} />}
        </IconButton>
      )}
      <div className="m-detail-titles">
        <h1 className="m-detail-title">{title}</h1>
        {state}
      </div>
      {children && <div className="m-detail-actions">{children}</div>}
    </header>
  )
}
