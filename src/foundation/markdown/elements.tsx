import {
  type ComponentProps,
  createContext,
  type MouseEvent,
  type ReactNode,
  useContext,
  useId,
} from 'react'
import type { Components, ExtraProps } from 'react-markdown'
import { decoded } from '../values/decoded'
import { InlineButton } from './InlineButton'
import type { TreeElement } from './tree'

export type ElementProps<Tag extends keyof React.JSX.IntrinsicElements> = ComponentProps<Tag> &
  ExtraProps

/** The code block that a "pre" element holds. */
export function codeBlockOf(pre: TreeElement | undefined): {
  language: string
  className: string
  code: string
} {
  const element = pre?.children.find((child) => child.type === 'element')
  const classes = element?.properties.className
  const className = Array.isArray(classes) ? classes.join(' ') : ''
  return {
    className,
    language: /(?:^| )language-(\S+)/.exec(className)?.[1]?.toLowerCase() ?? '',
    code:
      element?.children.map((child) => (child.type === 'text' ? child.value : '')).join('') ?? '',
  }
}

export function CodeBlock({ node }: ElementProps<'pre'>) {
  const { className, code } = codeBlockOf(node)
  return (
    <pre className="m-code-block">
      <code className={className || undefined}>{code}</code>
    </pre>
  )
}

/** Leads out of the app, or to another place of the same text. */
export function PlainLink({ href, children, node: _, ...own }: ElementProps<'a'>) {
  if (href?.startsWith('#')) {
    return (
      <a {...own} href={href} onClick={scrollToTarget}>
        {children}
      </a>
    )
  }
  // Without an address, or with the name of a file as one, it would open the app itself.
  if (!href || !URL.canParse(href)) return children
  return (
    <a href={href} target="_blank" rel="noopener noreferrer">
      {children}
    </a>
  )
}

/** The same names stand in other texts of the page, so only this one is searched. */
function scrollToTarget(event: MouseEvent<HTMLAnchorElement>): void {
  event.preventDefault()
  const name = decoded(event.currentTarget.hash.slice(1))
  const piece = event.currentTarget.closest('.m-markdown-piece')
  piece
    ?.querySelector(`#${CSS.escape(name)}`)
    ?.scrollIntoView({ behavior: 'smooth', block: 'center' })
}

/** The name of a note, which opens it. */
export function WikilinkButton({
  target,
  onOpen,
  children,
}: {
  target: string
  onOpen?: (target: string) => void
  children: ReactNode
}) {
  return <InlineButton onClick={() => onOpen?.(target)}>{children}</InlineButton>
}

/** What names the box of a task: the line that it stands in. */
const TaskContext = createContext<string | undefined>(undefined)

function ListItem({ node: _, ...own }: ElementProps<'li'>) {
  return own.className?.includes('task-list-item') ? <Task {...own} /> : <li {...own} />
}

function Task(own: ComponentProps<'li'>) {
  const unique = useId()
  const { id = unique } = own
  return (
    <TaskContext value={id}>
      <li {...own} id={id} />
    </TaskContext>
  )
}

function TaskBox({ node: _, ...own }: ElementProps<'input'>) {
  return <input {...own} aria-labelledby={useContext(TaskContext)} />
}

/** So many letters stand beside each other on any phone. The room around a cell is worth three. */
const NARROW_LETTERS = 24
const ROOM_LETTERS = 3

/** Most tables are. One that can be scrolled keeps the browser busy whenever the page around it moves. */
function isNarrow(table: TreeElement): boolean {
  const rows = elementsIn(table).flatMap(elementsIn)
  return rows.every((row) => {
    const letters = elementsIn(row).map((cell) => ROOM_LETTERS + lettersIn(cell))
    return letters.reduce((sum, count) => sum + count, 0) <= NARROW_LETTERS
  })
}

const elementsIn = ({ children }: TreeElement) =>
  children.filter((child) => child.type === 'element')

/** A picture is as wide as it likes. */
const lettersIn = ({ tagName, children }: TreeElement): number =>
  children.reduce(
    (sum, child) =>
      sum +
      (child.type === 'element'
        ? lettersIn(child)
        : child.type === 'text'
          ? child.value.length
          : 0),
    tagName === 'img' ? Number.POSITIVE_INFINITY : 0,
  )

/** What looks the same in every kind of text. */
export const SHARED_ELEMENTS: Components = {
  pre: CodeBlock,
  // Their signs stand where the text begins: on the right in Arabic.
  ul: ({ node: _, ...own }) => <ul {...own} dir="auto" />,
  ol: ({ node: _, ...own }) => <ol {...own} dir="auto" />,
  li: ListItem,
  input: TaskBox,
  blockquote: ({ node: _, ...own }) => <blockquote {...own} dir="auto" />,
  code: ({ node: _, ...own }) => <code {...own} className="m-inline-code" />,
  table: ({ node, ...own }) => (
    <div className={`m-markdown-table${node && isNarrow(node) ? ' is-narrow' : ''}`}>
      <table {...own} />
    </div>
  ),
  a: PlainLink,
}
