// Stands between the app and the page of an author. The page runs in a frame of its own within this
// document, whose policy holds for all that the frame may ever show: the page can't leave with something
// in an address. It also never learns the token by which the app knows it.
;(() => {
  const token = __TOKEN__
  const env = __ENV__
  const page = __PAGE__
  const app = window.parent
  const frame = document.createElement('iframe')
  frame.setAttribute('sandbox', 'allow-scripts')
  frame.title = env.page
  frame.name = JSON.stringify(env)
  frame.srcdoc = page
  document.body.append(frame)

  addEventListener('message', ({ source, data }) => {
    const toPage = (message) => frame.contentWindow.postMessage(message, '*')
    if (
      source === frame.contentWindow &&
      data &&
      !window.answerTrial?.call(app, token, data, toPage)
    ) {
      app.postMessage({ ...data, __orbel: token }, '*')
    }
    if (source !== app || data?.__orbel !== token) return
    const { __orbel, ...message } = data
    if (!window.answerTrial?.receive(message)) toPage(message)
  })
  addEventListener('focus', () => frame.focus())

  // Nobody can keep a page from leading itself elsewhere. It doesn't get there, but the browser's error
  // stands in its place, so it begins anew: after a tap only, or one that leaves by itself would never rest.
  addEventListener('securitypolicyviolation', ({ effectiveDirective, blockedURI }) => {
    if (effectiveDirective !== 'frame-src') return
    const isEnglish = env.locale === 'en'
    const text = isEnglish ? 'Mini programs open no web pages: ' : '小程序不能打开网页：'
    const params = { text: text + blockedURI }
    app.postMessage({ __orbel: token, type: 'call', id: 0, method: 'ui.toast', params }, '*')
    if (navigator.userActivation?.isActive) frame.srcdoc = page
  })
})()
