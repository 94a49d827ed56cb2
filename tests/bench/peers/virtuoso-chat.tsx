import { createRoot } from 'react-dom/client'
import Markdown from 'react-markdown'
import { Virtuoso } from 'react-virtuoso'
import remarkGfm from 'remark-gfm'

/** The least that shows such a chat: what a list and a renderer of good name make of it by themselves. */
export function showChat(texts: string[]): void {
  const page = document.createElement('div')
  document.body.append(page)
  createRoot(page).render(
    <Virtuoso
      style={{ height: '100vh' }}
      data={texts}
      initialTopMostItemIndex={texts.length - 1}
      itemContent={(_, text) => (
        <div style={{ padding: 10 }}>
          <Markdown remarkPlugins={[remarkGfm]}>{text}</Markdown>
        </div>
      )}
    />,
  )
}

Object.assign(window, { showChat })
