import { useMemo, useRef } from 'react'
import { ModalDialog } from '@/foundation/dialogs/ModalDialog'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { webContentFrameAttrs } from '@/foundation/layout/frame-tags'
import { hostNameOf } from '@/foundation/values/host-name'
import { IconButton } from '@/foundation/widgets/IconButton'
import { IconArrowLeft, IconChevronLeft, IconClose, IconExpand } from '@/foundation/widgets/icons'
import '@/talk/artifact/artifact-frame.css'
import './files.css'
import type { LinkViewerState } from './read-preview'

/** With an origin of its own, a page of the web works as it does in a browser. */
const SANDBOX =
  'allow-scripts allow-forms allow-same-origin allow-popups allow-popups-to-escape-sandbox'

interface InAppLinkViewerProps {
  viewer: LinkViewerState
  onChange: (viewer: LinkViewerState | null) => void
}

/** A web page over the conversation. Never give it a page of the app's own address. */
export function InAppLinkViewer({ viewer, onChange }: InAppLinkViewerProps) {
  const { t } = useI18n()
  const frame = useRef<HTMLIFrameElement>(null)
  const { url, fullscreen } = viewer
  const tags = useMemo(() => webContentFrameAttrs('link-viewer', url), [url])
  const setFullscreen = (isFull: boolean) => onChange({ url, fullscreen: isFull })

  const goBack = () => {
    try {
      frame.current?.contentWindow?.history.back()
    } catch {
      // Pages of another address keep their history to themselves.
    }
  }
  const close = (
    <IconButton label={t('common.close')} onClick={() => onChange(null)}>
      <IconClose size={20} />
    </IconButton>
  )

  return (
    <ModalDialog
      kind="sheet"
      level="viewer"
      className={`m-link-viewer${fullscreen ? ' is-fullscreen' : ''}`}
      label={t('mobile.link_viewer.title')}
      onClose={() => (fullscreen ? setFullscreen(false) : onChange(null))}
    >
      {fullscreen ? (
        <div
          className="m-link-viewer-toolbar"
          role="toolbar"
          aria-label={t('mobile.link_viewer.fullscreen')}
        >
          <IconButton
            label={t('mobile.link_viewer.exit_fullscreen')}
            title={t('mobile.link_viewer.exit_fullscreen')}
            onClick={() => setFullscreen(false)}
          >
            <IconChevronLeft size={20} />
          </IconButton>
          {close}
        </div>
      ) : (
        <header className="m-link-viewer-header">
          <IconButton
            label={t('mobile.link_viewer.back')}
            title={t('mobile.link_viewer.back')}
            onClick={goBack}
          >
            <IconArrowLeft size={20} />
          </IconButton>
          <h2 className="m-link-viewer-title" title={url}>
            {hostNameOf(url)}
          </h2>
          <IconButton
            label={t('mobile.link_viewer.fullscreen')}
            title={t('mobile.link_viewer.fullscreen')}
            onClick={() => setFullscreen(true)}
          >
            <IconExpand size={20} />
          </IconButton>
          {close}
        </header>
      )}
      <iframe
        ref={frame}
        title={hostNameOf(url)}
        className="m-artifact-frame"
        src={url}
        sandbox={SANDBOX}
        referrerPolicy="no-referrer-when-downgrade"
        {...tags}
      />
    </ModalDialog>
  )
}
