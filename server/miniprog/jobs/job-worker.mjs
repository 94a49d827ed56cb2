// A thread of its own for one job. The job's script runs in an engine that knows nothing of Node;
// all it can do is to ask the thread that started it.
import { parentPort, workerData } from 'node:worker_threads'
import { newQuickJSWASMModule, shouldInterruptAfterDeadline } from 'quickjs-emscripten'

const MEMORY_BYTES = 64 * 1024 * 1024
const STACK_BYTES = 512 * 1024

// A job without end must not keep the thread busy that started it, nor fill its memory.
const LOG_LINES = 200
const LONGEST_LINE = 600
const OPEN_CALLS = 500

/** What the script finds around it. Values cross as JSON; a function, for one, has none. */
const SURROUNDINGS = `
  const log = (...values) =>
    __log(values.map((value) => (typeof value === 'string' ? value : JSON.stringify(value))).join(' '))
  const orbel = Object.freeze({
    async call(method, params = {}) {
      const { value, error } = JSON.parse(await __call(method, JSON.stringify(params) ?? 'null'))
      if (error) throw Object.assign(new Error(error.message), error)
      return value
    },
  })
`

const { source, name, params, timeLimitMs } = workerData
const engine = await newQuickJSWASMModule()
const runtime = engine.newRuntime()
runtime.setMemoryLimit(MEMORY_BYTES)
runtime.setMaxStackSize(STACK_BYTES)
runtime.setInterruptHandler(shouldInterruptAfterDeadline(Date.now() + timeLimitMs))
const context = runtime.newContext()

const goOn = () => runtime.executePendingJobs()
const waiting = new Map()
let lastId = 0

const addFunction = (name, run) =>
  context.setProp(context.global, name, context.newFunction(name, run))

let lineCount = 0
addFunction('__log', (line) => {
  lineCount += 1
  if (lineCount > LOG_LINES) return
  parentPort.postMessage({ log: context.getString(line).slice(0, LONGEST_LINE) })
})
/** Whatever the script has made of its own JSON functions breaks off here, and not in the server. */
const read = (json) => JSON.parse(context.getString(json))

addFunction('__call', (method, json) => {
  const params = read(json)
  const answer = context.newPromise()
  answer.settled.then(goOn)
  if (waiting.size === OPEN_CALLS) {
    const error = {
      message: `A job can wait for ${OPEN_CALLS} answers at once`,
      code: 'RATE_LIMITED',
    }
    answer.resolve(context.newString(JSON.stringify({ error })))
    return answer.handle
  }
  const id = ++lastId
  waiting.set(id, answer)
  parentPort.postMessage({ call: { id, method: context.getString(method), params } })
  return answer.handle
})
parentPort.on('message', ({ id, answer }) => {
  waiting.get(id)?.resolve(context.newString(answer))
  waiting.delete(id)
})

/** Runs a script; what it throws is thrown here. */
const run = (code, file) => context.unwrapResult(context.evalCode(code, file))

try {
  run(SURROUNDINGS, 'surroundings.js')
  run(source, `jobs/${name}.js`)
  const started = run(
    `(async () => JSON.stringify((await run(${JSON.stringify(params)})) ?? null) ?? 'null')()`,
    'start.js',
  )
  const finished = context.resolvePromise(started)
  goOn()
  parentPort.postMessage({ value: read(context.unwrapResult(await finished)) })
} catch (error) {
  // What the script threw comes with its own fields in the cause.
  const { message, code, detail } = { ...error.cause, message: error.message }
  parentPort.postMessage({ error: { message: message.slice(0, LONGEST_LINE), code, detail } })
}
