/*
 * Renders Markdown from a pack with rules of its own for addresses and pictures.
 */
import { useMemo } from 'react'
import { defaultUrlTransform } from 'react-markdown'
import { fitChineseToMarkdown } from '@/foundation/markdown/chinese-text'
import { type ElementProps, SHARED_ELEMENTS } from '@/foundation/markdown/elements'
import { type MarkdownRules, PiecewiseMarkdown } from '@/foundation/markdown/PiecewiseMarkdown'
import { WebPicture } from '@/foundation/markdown/WebPicture'

/** A text out of a pack. */
export function PackMarkdown({ content }: { content: string }) {
  // Fitted again only when the content changes, not at each render.
  const text = useMemo(() => fitChineseToMarkdown(content), [content])
  return <PiecewiseMarkdown text={text} rules={PACK_RULES} className="m-pack-markdown" />
}

/**
 * An address that the rules below have emptied leaves just the alternative text: a picture at
 * "images/a.png" is no full address, gets "" as its source and shows its alt.
 */
const PackPicture = ({ src, alt }: ElementProps<'img'>) =>
  typeof src === 'string' && src ? <WebPicture src={src} alt={alt} isStrangers /> : alt

/**
 * Kept outside the component, so that each render passes on the same object.
 */
const PACK_RULES: MarkdownRules = {
  showHtml: true,
  // Names of files beside the text would lead to the app's own address.
  urlTransform: (url) => (URL.canParse(url) || url.startsWith('#') ? defaultUrlTransform(url) : ''),
  components: { ...SHARED_ELEMENTS, img: PackPicture },
}
