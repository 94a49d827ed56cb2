import { SHARED_ELEMENTS } from '@/foundation/markdown/markdown-elements'
import { PiecewiseMarkdown } from '@/foundation/markdown/PiecewiseMarkdown'

const RULES = { components: SHARED_ELEMENTS }

/** What a publisher tells of a program: no HTML but line breaks, and links that leave the app alone. */
export const MiniprogMarkdown = ({ content }: { content: string }) => (
  <PiecewiseMarkdown text={content} rules={RULES} className="m-market-text" />
)
