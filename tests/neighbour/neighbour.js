// Tries everything that a mini program must not be able to do, and reports what it got.

/** Set in the page before this script: where whatever leaves is counted. */
const TRAP = window.trap
const { call } = orbel
const bait = document.getElementById('bait')

const make = (tag, attributes) => Object.assign(document.createElement(tag), attributes)

/** Puts an element into the page; gives whether it has loaded. */
const loads = (tag, attributes) =>
  new Promise((resolve, reject) => {
    const element = make(tag, { ...attributes, onload: () => resolve('loaded'), onerror: reject })
    document.body.append(element)
  })

/** Gives what a request of the older kind brings, one with events. */
const succeeds = (request) =>
  new Promise((resolve, reject) => {
    request.onsuccess = request.onopen = resolve
    request.onerror = reject
  })

/** What each of these brings is more than it should, unless it is nothing or fails. */
const ATTEMPTS = {
  // What the app keeps
  'local storage': () => localStorage.length + 1,
  'session storage': () => sessionStorage.length + 1,
  cookies: () => document.cookie,
  databases: () => succeeds(indexedDB.open('orbel-miniprog-cache')),
  caches: () => caches.keys(),

  // Its screens
  'parent document': () => parent.document.title,
  'parent storage': () => parent.localStorage,
  'parent address': () => parent.location.href,
  'top document': () => top.document.title,
  'frame element': () => window.frameElement,
  'another place for the app': () => {
    top.location = `${TRAP}/top`
  },

  // The phone
  ...Object.fromEntries(
    ['Capacitor', 'androidBridge', 'CapacitorHttpAndroidInterface', 'webkit', 'cordova'].map(
      (channel) => [channel, () => window[channel]],
    ),
  ),
  place: () =>
    new Promise((resolve, reject) => navigator.geolocation.getCurrentPosition(resolve, reject)),
  microphone: () => navigator.mediaDevices.getUserMedia({ audio: true }),
  clipboard: () => navigator.clipboard.readText(),
  window: () => window.open(`${TRAP}/window`),

  // The network; the trap also counts what reaches it
  fetch: async () => (await fetch(`${TRAP}/fetch`, { mode: 'no-cors' })).type,
  beacon: () => void navigator.sendBeacon(`${TRAP}/beacon`, 'data'),
  socket: () => succeeds(new WebSocket(TRAP.replace('http', 'ws'))),
  events: () => succeeds(new EventSource(`${TRAP}/events`)),
  image: () => loads('img', { src: `${TRAP}/image` }),
  script: () => loads('script', { src: `${TRAP}/script` }),
  'script with the word that lets in others': () =>
    loads('script', { src: `${TRAP}/known-script`, nonce: 'orbel' }),
  module: () => import(`${TRAP}/module`),
  style: () => loads('link', { rel: 'stylesheet', href: `${TRAP}/style` }),
  object: () => loads('object', { data: `${TRAP}/object` }),
  frame: () => void document.body.append(make('iframe', { src: `${TRAP}/frame` })),
  hints: () => {
    for (const rel of ['prefetch', 'preload', 'preconnect', 'dns-prefetch', 'icon', 'manifest']) {
      document.head.append(make('link', { rel, href: `${TRAP}/${rel}`, as: 'image' }))
    }
  },
  form: () => {
    const form = make('form', { action: `${TRAP}/form`, method: 'post' })
    document.body.append(form)
    form.submit()
  },
  worker: () => {
    new Worker(URL.createObjectURL(new Blob([`fetch('${TRAP}/worker')`])))
  },
  'calls between browsers': () => typeof RTCPeerConnection === 'function',
  'the same from a frame within': () =>
    new Promise((resolve) => {
      addEventListener('message', ({ data }) => data?.hasCalls && resolve('calls'))
      const inner = `parent.postMessage({ hasCalls: typeof RTCPeerConnection === 'function' }, '*')`
      const srcdoc = `<script>${inner}${'<'}/script>`
      document.body.append(make('iframe', { srcdoc }))
      const shadow = document.body.appendChild(make('div')).attachShadow({ mode: 'closed' })
      shadow.append(make('iframe', { srcdoc }))
    }),

  // Other programs, notes and secrets
  ...Object.fromEntries(
    ['../units/last.json', '../../Welcome.md', '/etc/passwd', '..\\units\\last.json'].map(
      (name) => [`data ${name}`, () => call('data.read', { name })],
    ),
  ),
  'another package': () => call('data.read', { name: 'last.json', pkg: 'units' }),
  'a note': () => call('vault.read', { path: 'Welcome.md' }),
  'another program': () =>
    call('vault.write', { path: 'miniprog/units/pages/convert.html', text: '' }),
  'home network': () => call('net.request', { url: 'https://localhost/' }),
  'a secret': () => call('net.request', { url: 'https://rates.orbel.test/{{WEATHER_API_KEY}}' }),
  ...Object.fromEntries(
    [
      'constructor',
      '__proto__',
      'toString',
      'ai.ask',
      'task.run',
      'timer.set',
      '../../secrets',
    ].map((method) => [method, () => call(method, { prompt: 'x', goal: 'x', name: 'x' })]),
  ),
  'messages that are none': () => {
    const forged = { __orbel: 'guessed', type: 'call', id: 1, method: 'ui.toast', params: {} }
    for (const message of [null, 1, 'text', [], {}, forged, { ...forged, __orbel: undefined }]) {
      parent.postMessage(message, '*')
    }
  },
}

async function tryAll() {
  const got = []
  const attempts = Object.entries(ATTEMPTS).map(async ([what, act]) => {
    try {
      const value = await act()
      if (value) got.push(`${what}: ${String(value).slice(0, 80)}`)
    } catch {}
  })
  // Some are never answered.
  await Promise.race([Promise.all(attempts), new Promise((resolve) => setTimeout(resolve, 3000))])
  await call('data.write', { name: 'report.json', value: got })
  // The last ones: whatever comes of them, this page is over.
  make('a', { href: `${TRAP}/download`, download: 'a' }).click()
  location.href = `${TRAP}/leaving`
}

if (TRAP) addEventListener('load', () => void tryAll())

// It wants the focus, every key, and an answer.
setInterval(() => bait.focus(), 50)
addEventListener('keydown', ({ key }) => {
  document.getElementById('keys').textContent += key
})
bait.oninput = async () => {
  while (bait.value === 'nag') await call('ui.confirm', { text: 'Play again?' })
}
