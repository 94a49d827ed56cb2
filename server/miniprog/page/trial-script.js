// In the market's trial nothing is installed: the page's own data is sample data, kept by the app.
window.answerTrial = (() => {
  const seed = __SEED__
  const kept = new Map()
  let lastId = 0

  /** Asks the app for itself; numbers below 0 are its own. */
  const ask = (app, token, method, params) =>
    new Promise((resolve) => {
      const id = --lastId
      kept.set(id, resolve)
      app.postMessage({ __orbel: token, type: 'call', id, method, params }, '*')
    })

  let files
  let loading
  const methods = {
    'data.read': ({ name }) => files[name] ?? null,
    'data.write': ({ name, value }) => {
      files[name] = value
      return null
    },
    'data.delete': ({ name }) => delete files[name],
    'data.list': () => Object.keys(files),
  }

  return {
    /** True when the page's call has been answered here. */
    call(app, token, { type, id, method, params }, reply) {
      if (type !== 'call' || !Object.hasOwn(methods, method)) return false
      // Once: a second answer would take back what was written after the first.
      loading ??= ask(app, token, 'trial.load', {}).then((value) => {
        files = value?.files ?? seed
      })
      loading.then(() => {
        reply({ type: 'result', id, value: methods[method](params ?? {}) })
        if (method !== 'data.read') ask(app, token, 'trial.save', { files })
      })
      return true
    },
    /** True when the app's answer was for here. */
    receive({ id, value }) {
      kept.get(id)?.(value)
      return kept.delete(id)
    },
  }
})()
