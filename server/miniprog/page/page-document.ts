import { readFileSync } from 'node:fs'

const part = (name: string) => readFileSync(new URL(name, import.meta.url), 'utf8')
const PAGE_STYLE = part('./page-style.css')
const KNOWN_NOTES = part('../calls/known-notes.mjs').replaceAll('export ', '')
const PAGE_SCRIPT = part('./page-script.js').replace(
  '__KNOWN_NOTES__',
  () => `(() => {\n${KNOWN_NOTES}return { knowingNotes }\n})()`,
)
const FRAME_SCRIPT = part('./frame-script.js')
const TRIAL_SCRIPT = part('./trial-script.js')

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

/**
 * The same word in every page, or each would look like a new version of its program. It stands without
 * quotes, as it also lands in the texts of scripts.
 */
const NONCE = 'nonce=orbel'
/**
 * In WebKit, an address that is a script gives the page a window in which nothing has been taken away. Only
 * a policy of its own forbids that: in the other one, the word would let in scripts from elsewhere.
 */
const SCRIPT_POLICY = "script-src 'nonce-orbel'; script-src-attr 'unsafe-inline'"

const FRAME_STYLE = `
  html, body, iframe { display: block; width: 100%; height: 100%; margin: 0; border: 0 }
  html { color-scheme: dark; background: #101114 }
  html[data-theme='light'] { color-scheme: light; background: #f4f4f6 }`

/** The text as a part of a script: it ends neither the script nor begins a comment there. */
const inScript = (text: string) => JSON.stringify(text).replace(/<(?=\/script|!--)/gi, '\\u003c')

/** The same page with sample data of its own, in place of a service. */
export function trialDocument(content: string, seed: Record<string, unknown>) {
  const script = TRIAL_SCRIPT.replace(
    '__SEED__',
    () => `JSON.parse(${inScript(JSON.stringify(seed))})`,
  )
  return pageDocument(content, `<script ${NONCE}>${script}</script>`)
}

/** The whole document of a page whose author wrote its markup, styles and scripts. */
export function pageDocument(content: string, before = ''): { html: string; slots: typeof SLOTS } {
  // Only the scripts here may hold the slots: an author's text of that name stays as it is.
  const own = Object.values(SLOTS).reduce(
    (text, slot) => text.replaceAll(slot, slot.toLowerCase()),
    content
      .replace(/shadowrootmode/gi, 'data-mode')
      .replace(/<script(?=[\s/>])/gi, (tag) => `${tag} ${NONCE} `),
  )
  const page = `<!doctype html>
<meta charset="utf-8">
<meta http-equiv="x-dns-prefetch-control" content="off">
<meta name="viewport" content="width=device-width, initial-scale=1, viewport-fit=cover">
<style>${PAGE_STYLE}</style>
<script ${NONCE}>${PAGE_SCRIPT}</script>
<body>
${own}
`
  const html = `<!doctype html>
<html data-theme="${SLOTS.theme}">
<meta charset="utf-8">
<meta http-equiv="Content-Security-Policy" content="${POLICY}">
<meta http-equiv="Content-Security-Policy" content="${SCRIPT_POLICY}">
<style>${FRAME_STYLE}</style>
<body>
${before}
<script ${NONCE}>${FRAME_SCRIPT.replace('__PAGE__', () => inScript(page))}</script>
`
  return { html, slots: SLOTS }
}
