// The first script of every page: its one way to the app, and the end of all others.
;(() => {
  const token = __TOKEN__
  const env = __ENV__
  const app = window.parent
  const waiting = new Map()
  const showListeners = new Set()
  let lastId = 0

  const send = (message) => app.postMessage({ __orbel: token, ...message }, '*')

  /** Gives what the method answers; a failure is an Error with a `code`. */
  function call(method, params = {}, onEvent) {
    return new Promise((resolve, reject) => {
      const id = ++lastId
      waiting.set(id, { resolve, reject, onEvent })
      send({ type: 'call', id, method, params })
    })
  }

  addEventListener('message', ({ source, data }) => {
    if (source !== app || !data || data.__orbel !== token) return
    if (data.type === 'lifecycle') for (const listener of showListeners) listener()
    const asked = waiting.get(data.id)
    if (!asked) return
    if (data.type === 'event') asked.onEvent?.(data.event)
    if (data.type !== 'result') return
    waiting.delete(data.id)
    if (data.error) asked.reject(Object.assign(new Error(data.error.message), data.error))
    else asked.resolve(data.value)
  })

  addEventListener('error', ({ message, lineno }) =>
    send({ type: 'error', where: `line ${lineno}`, message }),
  )
  addEventListener('unhandledrejection', ({ reason }) =>
    send({ type: 'error', where: 'promise', message: String(reason?.message ?? reason) }),
  )
  addEventListener('load', () => send({ type: 'ready' }))

  // What the page's policy can't forbid in every browser: leaving with something in the address,
  // and calls from browser to browser.
  window.navigation?.addEventListener('navigate', (event) => {
    if (!event.hashChange) event.preventDefault()
  })
  for (const name of ['RTCPeerConnection', 'webkitRTCPeerConnection', 'RTCDataChannel']) {
    delete window[name]
  }

  const t = (english, chinese) => (env.locale === 'en' ? english : chinese)
  window.orbel = Object.freeze({
    env: Object.freeze(env),
    call,
    /** The text in the user's language. */
    t,
    /** Called whenever the user comes back to the page. */
    onShow: (listener) => showListeners.add(listener),
  })
  document.documentElement.lang = env.locale
})()
