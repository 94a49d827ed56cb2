import { readFileSync } from 'node:fs'

const part = (name: string) => readFileSync(new URL(name, import.meta.url), 'utf8')
const STYLE = part('./page-style.css')
const SCRIPT = part('./page-script.js')

/** The app puts the page's token, its environment and the theme in their place. */
const SLOTS = { token: '__TOKEN__', env: '__ENV__', theme: '__THEME__' }

/** Everything in the page itself runs; nothing may come from elsewhere or go there. */
const POLICY = [
  "default-src 'none'",
  "script-src 'unsafe-inline'",
  "style-src 'unsafe-inline'",
  'img-src data: blob:',
  'media-src data: blob:',
  'font-src data:',
  "form-action 'none'",
  "base-uri 'none'",
].join('; ')

/** The whole document of a page whose author wrote its markup, styles and scripts. */
export function pageDocument(content: string): { html: string; slots: typeof SLOTS } {
  // Only the script above may hold the slots: an author's text of that name stays as it is.
  const own = Object.values(SLOTS).reduce(
    (text, slot) => text.replaceAll(slot, slot.toLowerCase()),
    content,
  )
  const html = `<!doctype html>
<html data-theme="${SLOTS.theme}">
<head>
<meta charset="utf-8">
<meta http-equiv="Content-Security-Policy" content="${POLICY}">
<meta http-equiv="x-dns-prefetch-control" content="off">
<meta name="viewport" content="width=device-width, initial-scale=1, viewport-fit=cover">
<style>${STYLE}</style>
<script>${SCRIPT}</script>
</head>
<body>
${own}
</body>
</html>
`
  return { html, slots: SLOTS }
}
