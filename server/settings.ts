export interface Settings {
  /** 0 takes any free port. */
  port: number
  /** Where accounts, chats, notes and files are kept. */
  stateFolder: string
  /** `dev` reloads the pages on every change; `none` serves the protocol only. */
  pages: 'built' | 'dev' | 'none'
  demoPassword: string
  /** A chat-completions endpoint; without one the built-in scripted model answers. */
  model?: { url: string; key: string; name: string }
  /** A SearXNG service that searches the web for agents, with the path of its searches. */
  searchUrl?: string
  /** How fast the scripted model writes: 1 is lifelike, 0 is at once. */
  modelPace: number
  /** Lets tests ask for failures. */
  faults: boolean
}

export class SettingsError extends Error {}

function numberSetting(value: string | undefined, name: string, initial: number, max: number) {
  if (!value) return initial
  const number = Number(value)
  if (Number.isFinite(number) && number >= 0 && number <= max) return number
  throw new SettingsError(`${name} is "${value}"; it must be a number from 0 to ${max}.`)
}

function modelSettings(env: NodeJS.ProcessEnv): Settings['model'] {
  const { ORBEL_LLM_URL: url, ORBEL_LLM_KEY: key = '', ORBEL_LLM_MODEL: name } = env
  if (!url && !name) return undefined
  if (url && name && URL.canParse(url)) {
    return { url: url.replace(/(\/chat\/completions)?\/*$/, ''), key, name }
  }
  throw new SettingsError(
    'A model needs ORBEL_LLM_URL (such as https://host/v1) and ORBEL_LLM_MODEL; ORBEL_LLM_KEY holds its key.',
  )
}

function searchSetting(address: string | undefined): string | undefined {
  if (!address) return undefined
  if (!/^https?:/.test(address) || !URL.canParse(address)) {
    throw new SettingsError(
      `ORBEL_SEARCH_URL is "${address}"; it must be an address such as http://localhost:8888.`,
    )
  }
  const url = new URL(address)
  url.pathname = url.pathname.replace(/(\/search)?\/*$/, '/search')
  return url.href
}

export function readSettings(env: NodeJS.ProcessEnv, args: string[]): Settings {
  return {
    port: numberSetting(env.PORT, 'PORT', 8787, 65535),
    stateFolder: env.ORBEL_STATE || '.state',
    pages: args.includes('--dev') ? 'dev' : 'built',
    demoPassword: env.ORBEL_DEMO_PASSWORD || 'orbel-demo',
    model: modelSettings(env),
    searchUrl: searchSetting(env.ORBEL_SEARCH_URL),
    modelPace: numberSetting(env.ORBEL_MODEL_PACE, 'ORBEL_MODEL_PACE', 1, 10),
    faults: env.ORBEL_FAULTS === '1',
  }
}
