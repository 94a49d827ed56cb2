// The first script of every page: its one way to the app, and the end of all others.
;(() => {
  // No policy forbids calls from browser to browser everywhere.
  for (const name of ['RTCPeerConnection', 'webkitRTCPeerConnection']) delete window[name]

  // A frame within the page would have them again. It is taken out before its own scripts run, also
  // when the page has changed the functions and lists for that, or made the frame its root; where it
  // could not be seen, none can be. Style sheets of XML write documents with such places.
  delete window.XSLTProcessor
  const { apply } = Reflect
  const { querySelectorAll } = Document.prototype
  const { remove } = Element.prototype
  new MutationObserver(() => {
    const frames = apply(querySelectorAll, document, ['iframe, frame'])
    for (let index = 0; frames[index]; index++) apply(remove, frames[index], [])
  }).observe(document, { childList: true, subtree: true })
  for (const { prototype } of [Element, ShadowRoot]) {
    for (const name of ['attachShadow', 'setHTML', 'setHTMLUnsafe']) delete prototype[name]
  }
  for (const name of ['write', 'writeln', 'open']) delete Document.prototype[name]
  for (const name of ['parseHTML', 'parseHTMLUnsafe']) delete Document[name]

  // Firefox lets a page draw with parts of another document, and that one load what it likes. (It does so
  // for data URLs as well, but no policy can tell these from pictures.) Where a type is odd, it looks for
  // such a document in the blob itself: so only a plain one stays.
  const { createObjectURL } = URL
  const { slice } = Blob.prototype
  const { exec } = RegExp.prototype
  const typeOf = Object.getOwnPropertyDescriptor(Blob.prototype, 'type').get
  URL.createObjectURL = (blob) => {
    const type = apply(typeOf, blob, [])
    if (apply(exec, /xml/, [type])) {
      throw new TypeError('In mini programs, the address of a drawing (SVG) is a data URL.')
    }
    const plain = apply(exec, /^(image|audio|video)\/[\w.-]+/, [type])
    return apply(createObjectURL, URL, [apply(slice, blob, [0, undefined, plain ? plain[0] : ''])])
  }

  const env = __PAGE_ENV__
  const { knowingNotes } = __KNOWN_NOTES__
  const app = window.parent
  const waiting = new Map()
  const showListeners = new Set()
  // A page that is loaded anew must not take the answers that the one before has asked for.
  let lastId = Date.now() * 1000

  const send = (message) => app.postMessage(message, '*')

  /** Gives what the method answers; a failure is an Error with a `code`. */
  function call(method, params = {}, onEvent) {
    return new Promise((resolve, reject) => {
      const id = ++lastId
      waiting.set(id, { resolve, reject, onEvent })
      send({ type: 'call', id, method, params })
    })
  }

  /** Of each file that the page has asked for: whether it has come. */
  const isKnown = new Map()

  /**
   * Until then, `before` is `undefined` in a page that tells what it has read. That would get lost on the
   * way, and the page write over all that is there. So it says that it knows of nothing there.
   */
  async function callKnowingData(method, params, ...more) {
    if (method !== 'data.read' && method !== 'data.write') return call(method, params, ...more)
    const given = { ...params }
    const { name, before } = given
    if (method === 'data.read') isKnown.set(name, isKnown.get(name) ?? false)
    else if ('before' in given && before === undefined && isKnown.get(name) === false)
      given.before = null
    const value = await call(method, given, ...more)
    if (method === 'data.read') isKnown.set(name, true)
    return value
  }

  addEventListener('message', ({ source, data }) => {
    if (source !== app) return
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

  const t = (english, chinese) => (env.locale === 'en' ? english : chinese)
  const tellUser = (text) => void call('ui.toast', { text })
  const tellAuthor = (text) => void call('log', { text })

  // Nothing from elsewhere may take the page's place: a link would leave the user with an error.
  const refuse = (address) =>
    tellUser(t('Mini programs open no web pages: ', '小程序不能打开网页：') + address)
  addEventListener('click', (event) => {
    const address = event.target.closest?.('a[href], area[href]')?.getAttribute('href')
    if (address === undefined || event.defaultPrevented) return
    event.preventDefault()
    // Many write `javascript:void(0)` where a listener does the work.
    if (/^\s*javascript:/i.test(address)) {
      return tellAuthor('In mini programs, a link runs no script in its address: answer "click".')
    }
    if (address && !address.startsWith('#')) return refuse(address)
    // The browser would look for the place in the app's own page. A change of `location.hash` would
    // scroll only once, and leave a step in the app's history.
    location.replace(location.href.split('#')[0] + (address || '#'))
  })
  window.open = (address = '') => {
    refuse(address)
    return null
  }

  // The policy says so only to the browser's own console. Each address is told once.
  const refused = new Set()
  addEventListener('securitypolicyviolation', ({ effectiveDirective, blockedURI }) => {
    if (refused.has(blockedURI)) return
    refused.add(blockedURI)
    const message =
      blockedURI === 'inline'
        ? "A script that a script adds needs nonce = 'orbel'."
        : `Mini programs may not use this: ${blockedURI}`
    send({ type: 'error', where: effectiveDirective, message })
  })

  // The frame shows none of these, and says so to nobody.
  for (const [name, answer] of Object.entries({ alert: undefined, confirm: false, prompt: null })) {
    window[name] = () => {
      tellAuthor(`Mini programs have no ${name}(): call "ui.toast" or "ui.confirm".`)
      return answer
    }
  }

  // The frame may send no forms, and most browsers then don't tell the page either: buttons and Enter would
  // do nothing. So the page hears of them from here, the same in every browser.
  const TEXTS = ['text', 'search', 'url', 'tel', 'email', 'password', 'number']
  const TYPED_INTO = [...TEXTS, 'date', 'month', 'week', 'time', 'datetime-local']
  const isTypedInto = ({ type }) => TYPED_INTO.includes(type)
  const isSubmitter = ({ type }) => type === 'submit' || type === 'image'
  const tellOfForms = () =>
    tellAuthor('Mini programs send no forms: answer "submit" and prevent its default.')
  /** Their listeners are at work, and may ask for the same once more. */
  const submitting = new Set()

  function submit(form, submitter = null) {
    if (!form.isConnected || submitting.has(form)) return
    const event = new SubmitEvent('submit', { submitter, bubbles: true, cancelable: true })
    const isUnchecked = form.hasAttribute('novalidate') || submitter?.formNoValidate
    submitting.add(form)
    const isUnanswered = (isUnchecked || form.reportValidity()) && form.dispatchEvent(event)
    submitting.delete(form)
    if (!isUnanswered) return
    const method = submitter?.getAttribute('formmethod') ?? form.getAttribute('method')
    const dialog = method?.toLowerCase() === 'dialog' && form.closest('dialog')
    if (dialog) dialog.close(submitter?.getAttribute('value') ?? undefined)
    else tellOfForms()
  }

  /** Once all is done that the tap or key leads to as well, such as the field's own `change`. */
  const submitAfter = (event, form, submitter) =>
    setTimeout(() => {
      if (!event.defaultPrevented && !submitter?.matches(':disabled')) submit(form, submitter)
    })

  const onCapture = (name, listener) => addEventListener(name, listener, true)
  onCapture('click', (event) => {
    const button = event.target.closest?.('button, input')
    if (button?.form && isSubmitter(button)) submitAfter(event, button.form, button)
  })
  // Where there is a button, Enter clicks it.
  onCapture('keypress', (event) => {
    const { form } = event.target
    if (event.key !== 'Enter' || !form || !isTypedInto(event.target)) return
    // A form's own list lacks buttons that are pictures, and a field may have the list's name.
    const all = [...document.querySelectorAll('button, input')].filter((one) => one.form === form)
    if (!all.some(isSubmitter) && all.filter(isTypedInto).length === 1) submitAfter(event, form)
  })
  onCapture('submit', (event) => {
    if (!event.isTrusted) return
    event.preventDefault()
    event.stopImmediatePropagation()
  })
  HTMLFormElement.prototype.requestSubmit = function (submitter) {
    submit(this, submitter)
  }
  HTMLFormElement.prototype.submit = tellOfForms

  window.orbel = Object.freeze({
    env: Object.freeze(env),
    call: knowingNotes(callKnowingData),
    /** The text in the user's language. */
    t,
    /** Called whenever the user comes back to the page. */
    onShow: (listener) => showListeners.add(listener),
  })
  document.documentElement.lang = env.locale
  document.documentElement.dataset.theme = env.theme
})()
