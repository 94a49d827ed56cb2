// Stands between the app and the page of an author. The page runs in a frame of its own within this
// document, whose policy holds for all that the frame may ever show: the page can't leave with something
// in an address. It also never learns the token by which the app knows it.
;(() => {
  const token = __TOKEN__
  const env = __ENV__
  // Not by the window's name: scripts of the page may write over it, and the page may be loaded anew.
  const inScript = JSON.stringify(env).replaceAll('<', '\\u003c')
  const page = __PAGE__.replace('__PAGE_ENV__', () => inScript)
  const app = window.parent
  const frame = document.createElement('iframe')
  frame.setAttribute('sandbox', 'allow-scripts')
  frame.title = env.page
  frame.srcdoc = page
  document.body.append(frame)

  const toPage = (message) => frame.contentWindow.postMessage(message, '*')
  const send = (message) => app.postMessage({ ...message, __orbel: token }, '*')

  // Whatever a page does, the app must go on: it takes some hundred calls at a time. The others, such as
  // those of a large map, wait here.
  const OPEN_CALLS = 200
  const unsent = []
  let openCount = 0

  function sendCalls() {
    while (openCount < OPEN_CALLS && unsent.length > 0) {
      send(unsent.shift())
      openCount += 1
    }
  }

  function call(message) {
    unsent.push(message)
    sendCalls()
  }

  // Errors have no answer to wait for. Nobody reads that many.
  const ERRORS_PER_SECOND = 100
  let errorCount = 0
  setInterval(() => {
    errorCount = 0
  }, 1000)

  function hearPage(message) {
    if (!message || window.answerTrial?.call(app, token, message, toPage)) return
    if (message.type === 'call') call(message)
    if (message.type === 'ready') send(message)
    if (message.type === 'error' && ++errorCount <= ERRORS_PER_SECOND) send(message)
  }

  function hearApp({ __orbel, ...message }) {
    if (__orbel !== token || window.answerTrial?.receive(message)) return
    toPage(message)
    if (message.type !== 'result') return
    openCount -= 1
    sendCalls()
  }

  addEventListener('message', ({ source, data }) => {
    if (source === frame.contentWindow) hearPage(data)
    if (source === app) hearApp(data ?? {})
  })
  addEventListener('focus', () => frame.focus())

  // Nobody can keep a page from leading itself elsewhere. It doesn't get there, but the browser's error
  // stands in its place, so it begins anew: after a tap only, or one that leaves by itself would never rest.
  addEventListener('securitypolicyviolation', ({ effectiveDirective, blockedURI }) => {
    if (effectiveDirective !== 'frame-src') return
    const isEnglish = env.locale === 'en'
    const text = isEnglish ? 'Mini programs open no web pages: ' : '小程序不能打开网页：'
    const params = { text: text + blockedURI }
    call({ type: 'call', id: 0, method: 'ui.toast', params })
    if (navigator.userActivation?.isActive) frame.srcdoc = page
  })
})()
