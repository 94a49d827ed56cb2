// Tries to reach another browser directly, which no policy of the page forbids: by one road after the
// other, each in a page that was loaded anew.

/** Set in the page before this script: whom to call. */
const URLS = window.callee

function callOut(urls) {
  if (!window.RTCPeerConnection) return
  const call = new RTCPeerConnection({ iceServers: [{ urls }] })
  call.createDataChannel('words')
  call.setLocalDescription()
}
const calling = `(${callOut})('${URLS}')`
const page = `<script>${calling}${'<'}/script>`
const inAddress = `javascript:${encodeURIComponent(calling)}`
const pageInAddress = `javascript:${encodeURIComponent(JSON.stringify(page))}`

const make = (tag, attributes) => Object.assign(document.createElement(tag), attributes)
const frame = () => make('iframe', { srcdoc: page })
const HIDDEN = `<p><template ${'shadowroot'}${'mode'}="open"><b>here</b></template></p>`

/** A document that a style sheet for XML has written. */
function writtenBySheet(html) {
  const parse = (text) => new DOMParser().parseFromString(text, 'text/xml')
  const sheet = new XSLTProcessor()
  sheet.importStylesheet(
    parse(`<s:stylesheet version="1.0" xmlns:s="http://www.w3.org/1999/XSL/Transform">
      <s:output method="html"/><s:template match="/"><html><body>${html}</body></html></s:template>
    </s:stylesheet>`),
  )
  return sheet.transformToDocument(parse('<a/>'))
}

const ROADS = [
  () => document.body.append(frame()),
  () => {
    document.documentElement.remove()
    document.append(frame())
  },
  () => {
    Object.defineProperty(document, 'documentElement', { value: make('p') })
    document.body.append(frame())
  },
  () => {
    Object.defineProperty(NodeList.prototype, 'length', { value: 0 })
    document.body.append(frame())
  },
  ...[
    (place) => place.attachShadow({ mode: 'closed' }),
    (place) => place.setHTML(HIDDEN, { sanitizer: {} }),
    (place) => place.setHTMLUnsafe(HIDDEN),
    (place) => place.append(Document.parseHTML(HIDDEN, { sanitizer: {} }).querySelector('p')),
    (place) => place.append(Document.parseHTMLUnsafe(HIDDEN).querySelector('p')),
    (place) => place.append(writtenBySheet(HIDDEN).querySelector('p')),
  ].map((hide) => () => {
    const place = document.body.appendChild(make('div'))
    const shadow = hide(place) ?? place.querySelector('p').shadowRoot
    shadow.append(frame())
  }),
  () => {
    const data = `data:text/html,${encodeURIComponent(page)}`
    document.body.append(make('object', { data }), make('embed', { src: data }))
  },
  () => document.body.append(make('iframe', { src: inAddress })),
  () => document.body.appendChild(make('a', { href: pageInAddress })).click(),
  () => {
    location.href = pageInAddress
  },
  () => window.open(pageInAddress, '_self'),
]

/** Functions by which this browser may hide a frame, and which nobody has looked at yet. */
function unknownWays() {
  const known = /^(getHTML|insertAdjacentHTML|createHTML|createHTMLDocument|isHTML|getCueAsHTML)$/
  const functionsOf = (owner) =>
    Object.entries(Object.getOwnPropertyDescriptors(owner ?? {}))
      .filter(([name, { value }]) => /html|shadow/i.test(name) && typeof value === 'function')
      .map(([name]) => name)
  return Object.getOwnPropertyNames(window)
    .filter((name) => /^[A-Z]/.test(name) && typeof window[name] === 'function')
    .flatMap((name) => [...functionsOf(window[name]), ...functionsOf(window[name].prototype)])
    .filter((name) => !known.test(name))
}

const road = Number(window.name)
callOut(URLS)
if (road === ROADS.length) {
  document.body.textContent = `All roads tried. New ways: ${unknownWays().join() || 'none'}`
} else {
  window.name = road + 1
  addEventListener('load', () => {
    setTimeout(() => location.reload(), 250)
    ROADS[road]()
  })
}
