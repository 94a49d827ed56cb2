import { Component, type ReactNode } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { IconWarning } from '@/foundation/widgets/icons'
import { Placeholder } from '@/foundation/widgets/Placeholder'

/** Keeps a fault in one screen from taking the whole app away. */
export class FailedScreenGuard extends Component<{ children: ReactNode }, { failed: boolean }> {
  override state = { failed: false }

  static getDerivedStateFromError() {
    return { failed: true }
  }

  override render() {
    if (!this.state.failed) return this.props.children
    return <FailedScreen onRetry={() => this.setState({ failed: false })} />
  }
}

function FailedScreen({ onRetry }: { onRetry: () => void }) {
  const { t } = useI18n()
  return (
    <Placeholder
      icon={<IconWarning />}
      title={t('mobile.screen_failed')}
      action={
        <button type="button" className="m-button" onClick={onRetry}>
          {t('mobile.screen_failed.retry')}
        </button>
      }
    />
  )
}
