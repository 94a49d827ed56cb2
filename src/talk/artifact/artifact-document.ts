/**
 * Pages and drawings made by agents are shown in frames without an origin of their own. There the
 * browser refuses web storage, and a tapped link would replace the page, so each document is given
 * a storage that lives as long as the frame, and a script that handles its links.
 */

const STORAGE_SHIM = `(function () {
  try {
    localStorage.setItem('__orbel_probe', '1')
    localStorage.removeItem('__orbel_probe')
    return
  } catch (refused) {}
  function createStorage() {
    var items = new Map()
    return {
      get length() { return items.size },
      key: function (index) {
        var keys = Array.from(items.keys())
        return index in keys ? keys[index] : null
      },
      getItem: function (key) {
        key = String(key)
        return items.has(key) ? items.get(key) : null
      },
      setItem: function (key, value) { items.set(String(key), String(value)) },
      removeItem: function (key) { items.delete(String(key)) },
      clear: function () { items.clear() },
    }
  }
  ;['localStorage', 'sessionStorage'].forEach(function (name) {
    try {
      Object.defineProperty(window, name, { value: createStorage(), configurable: true })
    } catch (refused) {}
  })
})()`

const LINK_HANDLER = `document.addEventListener('click', function (event) {
  var link = event.target && event.target.closest ? event.target.closest('a') : null
  var href = link ? link.getAttribute('href') : null
  if (href === null) return
  if (!href || href.charAt(0) === '#') {
    event.preventDefault()
    try {
      var name = decodeURIComponent(href.slice(1))
      var target = document.getElementById(name) ||
        document.getElementsByName(name)[0] ||
        document.querySelector(href)
      if (target) target.scrollIntoView({ behavior: 'smooth' })
    } catch (unknownTarget) {}
  } else if (/^https?:\\/\\//i.test(href)) {
    event.preventDefault()
    window.open(href, '_blank')
  }
}, true)`

const STORAGE_SHIM_SCRIPT = `<script>${STORAGE_SHIM}</script>`
const LINK_SCRIPT = `<script>${LINK_HANDLER}</script>`

const DRAWING_PAGE_START = `<!DOCTYPE html>
<html>
<head>
<meta charset="UTF-8">
<meta name="viewport" content="width=device-width, initial-scale=1.0, maximum-scale=3.0, user-scalable=yes">
<style>
* { box-sizing: border-box; }
body {
  display: flex;
  align-items: center;
  justify-content: center;
  min-height: 100vh;
  margin: 0;
  padding: 20px;
  background: transparent;
}
svg {
  max-width: 100%;
  height: auto;
  border-radius: 8px;
  filter: drop-shadow(0 4px 12px rgba(0, 0, 0, 0.15));
}
</style>
</head>
<body>
`
const DRAWING_PAGE_END = `
</body>
</html>`

/**
 * The document that a sandboxed frame shows for an HTML page or an SVG drawing. What a page names is looked
 * for beside its address.
 */
export function wrapArtifactDocument(text: string, address?: string): string {
  const isDrawing = /^\s*<svg/i.test(text)
  const page = isDrawing ? DRAWING_PAGE_START + text + DRAWING_PAGE_END : text
  const base = address && !isDrawing ? `<base href="${address.replaceAll('"', '%22')}">` : ''
  return addLinkScript(injectIntoHead(page, base + STORAGE_SHIM_SCRIPT))
}

/** Puts the markup where it is read before anything of the page itself. */
function injectIntoHead(page: string, markup: string): string {
  const opening = /<head(?:\s[^>]*)?>/i.exec(page) ?? /<!doctype[^>]*>/i.exec(page)
  return insertAt(page, opening ? opening.index + opening[0].length : 0, markup)
}

/** Before the last closing tag: earlier ones may stand in the page's own scripts. */
function addLinkScript(page: string): string {
  const closing = [...page.matchAll(/<\/body>/gi)].at(-1) ?? /<\/head>/i.exec(page)
  return insertAt(page, closing?.index ?? page.length, LINK_SCRIPT)
}

const insertAt = (text: string, index: number, inserted: string) =>
  text.slice(0, index) + inserted + text.slice(index)
