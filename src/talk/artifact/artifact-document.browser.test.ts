import { afterEach, expect, test } from 'vitest'
import { wrapArtifactDocument } from './artifact-document'

afterEach(() => document.body.replaceChildren())

/** Shows the page as the app does, and waits for what it reports by `parent.postMessage`. */
function runPage(page: string): Promise<unknown> {
  const frame = document.createElement('iframe')
  frame.sandbox.add('allow-scripts', 'allow-forms', 'allow-popups')
  frame.srcdoc = wrapArtifactDocument(page)
  const report = new Promise((resolve) => {
    const onMessage = (event: MessageEvent) => {
      if (event.source !== frame.contentWindow) return
      removeEventListener('message', onMessage)
      resolve(event.data)
    }
    addEventListener('message', onMessage)
  })
  document.body.append(frame)
  return report
}

test.each([
  ['a whole page', (script: string) => `<!DOCTYPE html><html><head>${script}</head></html>`],
  ['a page whose header comes first', (script: string) => `<header>Hi</header>${script}`],
  ['a drawing', (script: string) => `\n\n <svg viewBox="0 0 9 9"></svg>${script}`],
])('%s keeps what it stores, though its frame has no storage', async (_name, page) => {
  const script = `<script>
    localStorage.setItem('score', 7)
    sessionStorage.setItem('a', 'x')
    sessionStorage.removeItem('a')
    parent.postMessage([localStorage.getItem('score'), localStorage.key(0), localStorage.length,
      sessionStorage.getItem('a'), origin], '*')
  </script>`
  expect(await runPage(page(script))).toEqual(['7', 'score', 1, null, 'null'])
})

test('links to a place in the page scroll to it, web links open a window, none leads the frame away', async () => {
  const page = `<body><a href="#end%20mark">end</a><a href="HTTPS://a.example/">a</a><a href="#">+</a><a href="">home</a>
    <p style="height: 5000px"></p><p id="end mark">End</p>
    <script>
      const closing = '</body>'
      const opened = []
      window.open = (url) => opened.push(url)
      Element.prototype.scrollIntoView = function () { opened.push(this.id) }
      onload = () => {
        const click = () => new MouseEvent('click', { bubbles: true, cancelable: true })
        const areFollowed = [...document.links].map((link) => link.dispatchEvent(click()))
        parent.postMessage([...opened, ...areFollowed], '*')
      }
    </script></body>`
  expect(await runPage(page)).toEqual([
    'end mark',
    'HTTPS://a.example/',
    false,
    false,
    false,
    false,
  ])
})
