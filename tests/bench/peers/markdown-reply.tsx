import { createRoot } from 'react-dom/client'
import Markdown from 'react-markdown'
import rehypeKatex from 'rehype-katex'
import remarkGfm from 'remark-gfm'
import remarkMath from 'remark-math'

/** The least that shows a reply with formulas: a renderer of good name draws all of it in one go. */
export function showReply(text: string): void {
  const page = document.createElement('div')
  document.body.replaceChildren(page)
  createRoot(page).render(
    <Markdown remarkPlugins={[remarkGfm, remarkMath]} rehypePlugins={[rehypeKatex]}>
      {text}
    </Markdown>,
  )
}

Object.assign(window, { showReply })
