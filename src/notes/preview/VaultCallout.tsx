import { Children, type ComponentProps, isValidElement, type ReactNode, useState } from 'react'
import { reactNodeText } from '@/foundation/markdown/react-node-text'
import {
  type CalloutFold,
  type CalloutHeader,
  calloutIcon,
  parseCalloutHeader,
} from '@/vault/text/callouts'

interface VaultCalloutProps {
  type: string
  title: string
  fold?: CalloutFold
  className?: string
  children?: ReactNode
}

export function VaultCallout({
  type,
  title,
  fold = '',
  className = 'vault-callout',
  children,
}: VaultCalloutProps) {
  const [collapsed, setCollapsed] = useState(fold === '-')
  const foldable = fold !== ''
  const classes = [className, `${className}-${type}`]
  if (foldable) classes.push('is-foldable')
  if (collapsed) classes.push('is-collapsed')

  const titleRow = (
    <span className={`${className}-title`}>
      <span className={`${className}-icon`} aria-hidden="true">
        {calloutIcon(type)}
      </span>
      <span className={`${className}-title-text`}>{title}</span>
      {foldable && (
        <span className={`${className}-fold`} aria-hidden="true">
          {collapsed ? '›' : '⌄'}
        </span>
      )}
    </span>
  )
  return (
    <aside className={classes.join(' ')} data-callout={type} data-fold={fold || undefined}>
      {foldable ? (
        <button
          type="button"
          className={`${className}-toggle`}
          aria-expanded={!collapsed}
          onClick={() => setCollapsed(!collapsed)}
        >
          {titleRow}
        </button>
      ) : (
        titleRow
      )}
      {!collapsed && children && <div className={`${className}-body`}>{children}</div>}
    </aside>
  )
}

interface BlockquoteCallout extends CalloutHeader {
  /** Null when nothing follows the title. */
  body: ReactNode
}

const endsLine = (node: ReactNode) => node === '\n' || (isValidElement(node) && node.type === 'br')

/** Text, or something to see such as a picture. */
const showsSomething = (node: ReactNode) =>
  isValidElement(node) ? node.type !== 'br' : reactNodeText(node).trim() !== ''

/** Reads a callout out of the children of a drawn quote. */
function readCalloutFromBlockquote(children: ReactNode): BlockquoteCallout | null {
  const [first, ...rest] = Children.toArray(children).filter(showsSomething)
  if (!isValidElement<{ children?: ReactNode }>(first) || first.type !== 'p') return null

  const line = Children.toArray(first.props.children)
  const lineEnd = line.findIndex(endsLine)
  const header = parseCalloutHeader(
    reactNodeText(lineEnd < 0 ? line : line.slice(0, lineEnd)).trimStart(),
  )
  if (!header) return null

  const afterTitle = lineEnd < 0 ? [] : line.slice(lineEnd + 1).filter((child) => child !== '\n')
  const opening = afterTitle.some(showsSomething) && <p key="opening">{afterTitle}</p>
  const body = opening || rest.length > 0 ? [opening, ...rest] : null
  return { ...header, body: body && Children.toArray(body) }
}

/** For the markdown renderer: draws quotes, and those that are callouts as such. */
export const calloutBlockquoteRenderer =
  (className = 'vault-callout') =>
  ({ children }: ComponentProps<'blockquote'>) => {
    const callout = readCalloutFromBlockquote(children)
    if (!callout) return <blockquote>{children}</blockquote>
    const { body, ...header } = callout
    return (
      <VaultCallout {...header} className={className}>
        {body}
      </VaultCallout>
    )
  }
