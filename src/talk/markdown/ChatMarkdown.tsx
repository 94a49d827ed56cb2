import { createContext, memo, useContext, useMemo } from 'react'
import { defaultUrlTransform } from 'react-markdown'
import {
  parseButlerAskLink,
  parseMiniprogDeepLink,
  requestAskButler,
  requestOpenMiniprog,
} from '@/api/miniprog/app-links'
import { useLatest } from '@/foundation/async/use-latest'
import {
  CodeBlock,
  codeBlockOf,
  type ElementProps,
  PlainLink,
  SHARED_ELEMENTS,
  WikilinkButton,
} from '@/foundation/markdown/elements'
import { replaceOutsideCode } from '@/foundation/markdown/outside-code'
import { type MarkdownRules, PiecewiseMarkdown } from '@/foundation/markdown/PiecewiseMarkdown'
import { toMarkdown } from '@/foundation/markdown/to-markdown'
import { WebPicture } from '@/foundation/markdown/WebPicture'
import { wikilinkTargetOf } from '@/foundation/markdown/wikilink-text'
import { decoded } from '@/foundation/values/decoded'
import { isDeliveryHref } from '@/vault/workspace/delivery-links'
import { DeliveryImage } from '../delivery/DeliveryImage'
import { DeliveryLink } from '../delivery/DeliveryLink'
import { InlineArtifactPreview } from '../delivery/InlineArtifactPreview'
import { groupDeliveryParagraph } from './delivery-paragraphs'
import { growingMarkdown } from './growing-text'

interface ChatMarkdownProps {
  content: string
  /** The user has followed how it was written. */
  isRead?: boolean
  /** It is still being written. */
  isGrowing?: boolean
  onWikilinkClick?: (target: string) => void
  /** Opens a piece of web page or drawing from the text on the whole screen. */
  onOpenArtifact?: (artifact: { path: string; content: string }) => void
}

type ChatMarkdownActions = Omit<ChatMarkdownProps, 'content' | 'isRead' | 'isGrowing'>

const ActionsContext = createContext<ChatMarkdownActions>({})

/** The text of a message. */
export const ChatMarkdown = memo(function ChatMarkdown({
  content,
  isRead,
  isGrowing = false,
  onWikilinkClick,
  onOpenArtifact,
}: ChatMarkdownProps) {
  const text = useMemo(
    () => toMarkdown(withWholeNoteLinks(isGrowing ? growingMarkdown(content) : content)),
    [content, isGrowing],
  )
  const latest = useLatest({ onWikilinkClick, onOpenArtifact })
  const canOpenArtifact = onOpenArtifact !== undefined
  const actions = useMemo<ChatMarkdownActions>(
    () => ({
      onWikilinkClick: (target) => latest.current.onWikilinkClick?.(target),
      onOpenArtifact: canOpenArtifact
        ? (artifact) => latest.current.onOpenArtifact?.(artifact)
        : undefined,
    }),
    [canOpenArtifact, latest],
  )

  return (
    <ActionsContext value={actions}>
      <PiecewiseMarkdown
        text={text}
        rules={isGrowing ? GROWING_RULES : CHAT_RULES}
        className="m-chat-markdown"
        isRead={isRead}
      />
    </ActionsContext>
  )
})

/** Agents on this device are told to link the notes they write as [Title](vault/path/to/note.md). */
const NOTE_LINK = /^\/?(?:vault\/(.+\.md)|(notes\/.+\.md))$/i

const WRITTEN_NOTE_LINK =
  /\]\((\/?(?:vault|notes)\/(?:[^()<>[\]\n]|\([^()<>\n]*\)){1,300}?\.md)\)/gi

/** Many notes have blanks in their names, at which an address ends unless it stands in brackets. */
const withWholeNoteLinks = (text: string): string =>
  text.includes('.md)')
    ? replaceOutsideCode(text, WRITTEN_NOTE_LINK, ([, path]) => `](<${path}>)`)
    : text

/** The note that a relative address names; null for any other address. */
function linkedNoteOf(href: string | undefined): string | null {
  const [, inVault, inNotes] = NOTE_LINK.exec(href ?? '') ?? []
  const path = inVault ?? inNotes
  return path ? decoded(path) : null
}

const isAppLink = (url: string) =>
  parseMiniprogDeepLink(url) !== undefined || parseButlerAskLink(url) !== undefined

const chatMarkdownHref = (url: string): string =>
  isDeliveryHref(url) || isAppLink(url) ? url : defaultUrlTransform(url)

function ChatLink(props: ElementProps<'a'>) {
  const { href, children } = props
  const { onWikilinkClick } = useContext(ActionsContext)
  if (href && isDeliveryHref(href)) {
    return (
      <DeliveryLink href={href} asCard={props.node?.properties.dataDeliveryCard === true}>
        {children}
      </DeliveryLink>
    )
  }

  const target = wikilinkTargetOf(href) ?? linkedNoteOf(href)
  if (target !== null) {
    return (
      <WikilinkButton target={target} onOpen={onWikilinkClick}>
        {children}
      </WikilinkButton>
    )
  }
  const openInApp = appLinkAction(href)
  if (!openInApp) return <PlainLink {...props} />
  return (
    <a
      href={href}
      onClick={(event) => {
        event.preventDefault()
        openInApp()
      }}
    >
      {children}
    </a>
  )
}

function appLinkAction(href: string | undefined): (() => void) | null {
  const pkg = parseMiniprogDeepLink(href)
  if (pkg) return () => requestOpenMiniprog(pkg)
  const butlerAsk = parseButlerAskLink(href)
  return butlerAsk ? () => requestAskButler(butlerAsk.question) : null
}

function ChatPicture({ src, alt }: ElementProps<'img'>) {
  const { onWikilinkClick } = useContext(ActionsContext)
  if (typeof src !== 'string') return <WebPicture alt={alt} />
  if (isDeliveryHref(src)) return <DeliveryImage src={src} alt={alt} />
  const target = wikilinkTargetOf(src)
  if (target === null) return <WebPicture src={src} alt={alt} isStrangers />
  return (
    <WikilinkButton target={target} onOpen={onWikilinkClick}>
      {alt || target}
    </WikilinkButton>
  )
}

/** Web pages and drawings can be tried out where they stand. */
function ChatCode(props: ElementProps<'pre'>) {
  const { onOpenArtifact } = useContext(ActionsContext)
  const { language, code } = codeBlockOf(props.node)
  if (language !== 'svg' && language !== 'html') return <CodeBlock {...props} />
  return (
    <InlineArtifactPreview
      language={language}
      codeStr={code.replace(/\n$/, '')}
      onOpenArtifact={onOpenArtifact}
    />
  )
}

const CHAT_RULES: MarkdownRules = {
  math: true,
  urlTransform: chatMarkdownHref,
  components: { ...SHARED_ELEMENTS, a: ChatLink, img: ChatPicture, pre: ChatCode },
  lastSteps: [groupDeliveryParagraph],
}

/** Half a web page is nothing to try out. */
const GROWING_RULES: MarkdownRules = {
  ...CHAT_RULES,
  components: { ...CHAT_RULES.components, pre: CodeBlock },
}
