import { createContext, type ReactNode, useContext, useMemo } from 'react'
import { defaultUrlTransform } from 'react-markdown'
import {
  type ElementProps,
  PlainLink,
  SHARED_ELEMENTS,
  WikilinkButton,
} from '@/foundation/markdown/elements'
import { MarkdownPieces, type MarkdownRules } from '@/foundation/markdown/PiecewiseMarkdown'
import { WebPicture } from '@/foundation/markdown/WebPicture'
import { wikilinkTargetOf } from '@/foundation/markdown/wikilink-text'
import { decoded } from '@/foundation/values/decoded'
import { isExternal } from '@/vault/files/note-links'
import { isMedia } from '@/vault/files/vault-file-kind'
import { parseEmbed } from '@/vault/text/wikilinks'
import './note-preview.css'
import { LongPressImage, type MediaResolver, ResolvedMediaElement } from './NoteMedia'
import { useNotePieces } from './use-note-pieces'
import { calloutBlockquoteRenderer } from './VaultCallout'

interface NoteHost {
  onWikilinkClick?: (target: string) => void
  /** A link that leads nowhere looks like it. */
  isLinkMissing?: (target: string) => boolean
  mediaResolver?: MediaResolver
  /** An agent delivered it: it is no note of the user's. */
  isStrangers?: boolean
  /** Called with the source of a picture. */
  onImageLongPress?: (source: string) => void
}

interface MarkdownNotePreviewProps extends NoteHost {
  content: string
}

const NoteHostContext = createContext<NoteHost>({})

/** A note to read. */
export function MarkdownNotePreview({
  content,
  onWikilinkClick,
  isLinkMissing,
  mediaResolver,
  isStrangers,
  onImageLongPress,
}: MarkdownNotePreviewProps) {
  const { pieces, isWhole } = useNotePieces(content)
  const host = useMemo(
    () => ({ onWikilinkClick, isLinkMissing, mediaResolver, isStrangers, onImageLongPress }),
    [onWikilinkClick, isLinkMissing, mediaResolver, isStrangers, onImageLongPress],
  )
  return (
    <NoteHostContext value={host}>
      <MarkdownPieces
        pieces={pieces}
        rules={NOTE_RULES}
        className={`m-markdown-preview${isWhole ? '' : ' is-growing'}`}
      />
    </NoteHostContext>
  )
}

function NoteLink(props: ElementProps<'a'>) {
  const { onWikilinkClick } = useContext(NoteHostContext)
  const target = wikilinkTargetOf(props.href) ?? (onWikilinkClick && fileNamedBy(props.href))
  if (!target) return <PlainLink {...props} />
  return <NamedNote target={target}>{props.children}</NamedNote>
}

function NamedNote({ target, children }: { target: string; children: ReactNode }) {
  const { onWikilinkClick, isLinkMissing } = useContext(NoteHostContext)
  if (isLinkMissing?.(target)) return <span className="m-missing-link">{children}</span>
  return (
    <WikilinkButton target={target} onOpen={onWikilinkClick}>
      {children}
    </WikilinkButton>
  )
}

/** Markdown's own links lead to other notes too, by their paths. */
const fileNamedBy = (href = '') =>
  href.startsWith('#') || URL.canParse(href) || isExternal(href) ? '' : href

/** The renderer encodes the names of files. */
const asWritten = (address: string) =>
  /^(https?:|data:)/i.test(address) ? address : decoded(address)

function NotePicture({ src: written, alt }: ElementProps<'img'>) {
  const { mediaResolver, isStrangers, onImageLongPress } = useContext(NoteHostContext)
  const address = typeof written === 'string' ? asWritten(written) : ''
  const embedded = wikilinkTargetOf(address)
  const picture = embedded === null ? { src: address, alt } : parseEmbed(embedded)
  const { src } = picture
  const isInVault = embedded !== null || !/^(https?:\/\/|data:)/.test(src)
  if (isInVault) {
    // Where the host can't find the file, its description has to do.
    if (!mediaResolver) return <em className="m-note-media-text">{picture.alt || src}</em>
    // A note or a PDF is no picture: it is opened.
    if (embedded !== null && !isMedia(src)) {
      return <NamedNote target={embedded}>{picture.alt}</NamedNote>
    }
    return (
      <ResolvedMediaElement {...picture} resolver={mediaResolver} onLongPress={onImageLongPress} />
    )
  }
  if (onImageLongPress && src) {
    return <LongPressImage src={src} alt={alt} onLongPress={onImageLongPress} />
  }
  return <WebPicture src={src} alt={alt} isStrangers={isStrangers} />
}

const NOTE_RULES: MarkdownRules = {
  math: true,
  // Notes may hold small pictures within their text.
  urlTransform: (url, name) =>
    name === 'src' && /^data:image\//i.test(url) ? url : defaultUrlTransform(url),
  components: {
    ...SHARED_ELEMENTS,
    a: NoteLink,
    img: NotePicture,
    blockquote: calloutBlockquoteRenderer(),
  },
}
