import { useMemo, useState } from 'react'
import { useAction } from '@/foundation/async/use-action'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { webContentFrameAttrs } from '@/foundation/layout/frame-tags'
import type { TurnArtifact } from '@/foundation/records/chat-records'
import { IconFile } from '@/foundation/widgets/icons'
import { wrapArtifactDocument } from '@/talk/artifact/artifact-document'
import { packFileKind, packItemKind } from '@/talk/delivery/delivered-file-kinds'
import { ImageLightbox } from '@/talk/images/ImageLightbox'
import { parseFrontMatter } from '@/vault/text/front-matter'
import type { PackHost } from '../host'
import { usePackMediaUrl, usePackText } from '../loading'
import { PackMarkdown } from '../PackMarkdown'

interface PackMediaProps {
  host: PackHost
  file: TurnArtifact
  title: string
}

/** A file of a pack, as large as there is room. */
export function PackItemMedia(props: PackMediaProps) {
  const kind = packFileKind(props.file)
  switch (kind) {
    case 'image':
      return <PackZoomImage {...props} />
    case 'video':
    case 'audio':
      return <PackPlayer {...props} kind={kind} />
    case 'markdown':
    case 'text':
    case 'html':
      return <PackTextFile {...props} kind={kind} />
    case 'pdf':
    case 'other':
      return <UnshownFile {...props} />
  }
}

function MediaNote({ hasFailed }: { hasFailed: boolean }) {
  const { t } = useI18n()
  return (
    <p className="m-pack-media-note" role="status">
      {t(hasFailed ? 'pack.load_failed' : 'pack.loading')}
    </p>
  )
}

function PackZoomImage({ host, file, title }: PackMediaProps) {
  const { value: url, error, retry } = usePackMediaUrl(host, file)
  const [isZoomed, setIsZoomed] = useState(false)
  const images = useMemo(
    () => [{ ref: file.ref, mimeType: file.mimeType, base64: '', fileName: title }],
    [file, title],
  )
  if (!url) return <MediaNote hasFailed={error !== null} />
  return (
    <>
      <button type="button" className="m-pack-image" onClick={() => setIsZoomed(true)}>
        <img src={url} alt={title} draggable={false} onError={retry} />
      </button>
      {isZoomed && (
        <ImageLightbox
          images={images}
          index={0}
          seedUrl={url}
          onClose={() => setIsZoomed(false)}
          onNavigate={() => {}}
        />
      )}
    </>
  )
}

function PackPlayer({ host, file, title, kind }: PackMediaProps & { kind: 'video' | 'audio' }) {
  const { value: url, error, retry } = usePackMediaUrl(host, file)
  if (!url) return <MediaNote hasFailed={error !== null} />
  const player = { src: url, controls: true, 'aria-label': title, onError: retry }
  return kind === 'video' ? (
    <video key={url} className="m-pack-video" playsInline {...player} />
  ) : (
    <audio key={url} className="m-pack-audio" {...player} />
  )
}

function PackTextFile({
  host,
  file,
  title,
  kind,
}: PackMediaProps & { kind: 'markdown' | 'text' | 'html' }) {
  const { value: text, error } = usePackText(host, file)
  if (text === undefined) return <MediaNote hasFailed={error !== null} />
  if (kind === 'html') return <PackPage text={text} title={title} />
  if (kind === 'text') return <pre className="m-pack-text">{text}</pre>
  return (
    <div className="m-pack-note-file">
      <PackMarkdown content={parseFrontMatter(text).body} />
    </div>
  )
}

/** A page made by an agent: it runs on its own, without anything of the app. */
function PackPage({ text, title }: { text: string; title: string }) {
  const page = useMemo(() => packPageDocument(text), [text])
  const tags = useMemo(() => webContentFrameAttrs('pack-page', title), [title])
  return (
    <iframe
      title={title}
      className="m-pack-page"
      sandbox={PACK_HTML_SANDBOX}
      srcDoc={page}
      {...tags}
    />
  )
}

function UnshownFile({ host, file }: PackMediaProps) {
  const { t } = useI18n()
  const opening = useAction(async () => host.openFile?.(file))
  return (
    <div className="m-placeholder">
      <IconFile kind={packItemKind(file)} size={48} />
      <p className="m-placeholder-text">{t('pack.no_preview')}</p>
      {host.openFile && (
        <button
          type="button"
          className="m-button"
          disabled={opening.busy}
          onClick={() => void opening.run()}
        >
          {t('pack.open_file')}
        </button>
      )}
      {opening.error !== null && (
        <p className="m-placeholder-text" role="alert">
          {t('chat.delivery_open_failed')}
        </p>
      )}
    </div>
  )
}

const PACK_HTML_SANDBOX = 'allow-scripts allow-popups'

const POLICY = [
  "default-src 'none'",
  "script-src 'unsafe-inline' 'unsafe-eval' https:",
  "style-src 'unsafe-inline' https:",
  'img-src data: blob: https:',
  'font-src data: https:',
  'connect-src https:',
  'worker-src blob:',
  'media-src data: blob: https:',
  "form-action 'none'",
  "base-uri 'none'",
].join('; ')

/**
 * Limits what a page may load. The policy stands before the whole page, where nothing can hide it:
 * a head tag that is searched for may lie in a comment.
 */
export const withPackCsp = (page: string): string =>
  `<!doctype html><meta http-equiv="Content-Security-Policy" content="${POLICY}">${page}`

/** The document of the frame that shows a page out of a pack. */
const packPageDocument = (text: string): string => withPackCsp(wrapArtifactDocument(text))
