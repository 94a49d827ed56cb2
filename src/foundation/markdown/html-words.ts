interface WrittenNode {
  type: string
  tagName?: string
  value?: string
  children?: WrittenNode[]
}

/**
 * HTML isn't drawn, but a text must not lose words with it: those between tags stay, and so does
 * what only looks like a tag, as in "Array<string>" or "ssh <your-server>".
 */
export function keepHtmlWords() {
  return function convert(parent: WrittenNode): void {
    const siblings = parent.children
    if (!siblings) return
    parent.children = siblings.map((child) => {
      convert(child)
      if (child.type !== 'raw' || !child.value) return child
      const value = onlyLooksLikeTag(child.value, siblings) ? child.value : wordsOf(child.value)
      const words = { type: 'text', value }
      const isBlock = parent.type === 'root' && value.trim()
      return isBlock ? { type: 'element', tagName: 'p', properties: {}, children: [words] } : words
    })
  }
}

/** As in "a<b and b>c", where HTML would read a bold text. */
const IS_COMPARISON = /^<[a-z]( [a-z]+)+>$/i

/** What nothing closes, and no HTML begins with. */
function onlyLooksLikeTag(html: string, siblings: WrittenNode[]): boolean {
  const name = /^<([a-z][a-z0-9-]*)(?![^>]*\/>)/i.exec(html)?.[1]
  if (!name || (isHtmlElement(name) && !IS_COMPARISON.test(html))) return false
  const closing = `</${name}>`
  return !siblings.some(({ type, value }) => type === 'raw' && value?.includes(closing))
}

const isHtmlElement = (name: string) =>
  !name.includes('-') && !(document.createElement(name) instanceof HTMLUnknownElement)

/** What stands between tags with a dash is for programs. */
const IS_FOR_PROGRAMS = /^<[a-z]+-/i

function wordsOf(html: string): string {
  if (IS_FOR_PROGRAMS.test(html) || !/>[^<]*[^<\s]/.test(html)) return ''
  // Else the words of neighbouring elements would run together.
  const spaced = html.replaceAll('><', '> <')
  const page = new DOMParser().parseFromString(spaced, 'text/html')
  for (const program of page.querySelectorAll('script, style')) program.remove()
  return page.body.textContent ?? ''
}
