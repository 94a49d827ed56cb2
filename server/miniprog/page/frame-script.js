// Stands between the app and the page of an author. The page runs in a frame of its own within this
// document, whose policy holds for all that the frame may ever show: the page can't leave with something
// in an address. It also never learns the token by which the app knows it.
;(() => {
  const token = __TOKEN__
  const env = __ENV__
  const app = window.parent
  const frame = document.createElement('iframe')
  frame.setAttribute('sandbox', 'allow-scripts')
  frame.title = env.page
  frame.name = JSON.stringify(env)
  frame.srcdoc = __PAGE__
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
})()
