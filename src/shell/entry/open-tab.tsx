import { createRoot } from 'react-dom/client'
import { detectSystemLocale } from '@/client/settings/appearance'
import { translate } from '@/foundation/i18n/translate'
import { createTabLock, type TabLock } from '@/platform/tab-lock'
import './open-tab.css'

/** Ends once this tab may run the app. While another one does, it says so and offers to take over. */
export async function openTab(): Promise<TabLock> {
  // A tab that has lost the app must not write any more; a fresh page says what happened.
  const tab = createTabLock(() => location.reload())
  let close = () => {}
  await tab.hold(() => {
    const page = document.createElement('div')
    page.className = 'm-open-elsewhere'
    document.body.prepend(page)
    const root = createRoot(page)
    close = () => {
      root.unmount()
      page.remove()
    }
    // The other tab may take seconds to finish writing: the start mark shows that something goes on.
    const takeOver = () => {
      close()
      void tab.takeOver()
    }
    root.render(<OpenElsewhere onTakeOver={takeOver} />)
  })
  close()
  return tab
}

function OpenElsewhere({ onTakeOver }: { onTakeOver: () => void }) {
  const locale = detectSystemLocale()
  return (
    <div className="m-placeholder">
      <p className="m-placeholder-title">{translate(locale, 'mobile.open_elsewhere.title')}</p>
      <p className="m-placeholder-text">{translate(locale, 'mobile.open_elsewhere.text')}</p>
      <button type="button" className="m-button is-primary" onClick={onTakeOver}>
        {translate(locale, 'mobile.open_elsewhere.use_here')}
      </button>
    </div>
  )
}
