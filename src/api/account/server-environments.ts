import {
  BUILD_FLAVOUR,
  type BuildFlavour,
  FORMER_SERVER_URLS,
  SERVER_URL,
} from '@/foundation/build-config'

export interface ServerEnvironment {
  name: string
  label: string
  serverUrl: string
}

const ENVIRONMENT_LABELS: Record<BuildFlavour, Record<string, string>> = {
  cn: {
    prod: '生产环境 (Prod)',
    stage: '预发环境 (Stage)',
    dev: '开发环境 (Dev)',
  },
  intl: {
    prod: 'Production (Prod)',
    dev: 'Development (Dev)',
  },
}

/** A build knows one server, whichever of its environments that stands for. */
export const SERVER_ENVIRONMENTS: Record<string, ServerEnvironment> = Object.fromEntries(
  Object.entries(ENVIRONMENT_LABELS[BUILD_FLAVOUR]).map(([name, label]) => [
    name,
    { name, label, serverUrl: SERVER_URL },
  ]),
)

export function environmentServerUrl(name: string): string {
  const environment = SERVER_ENVIRONMENTS[name]
  if (environment) return environment.serverUrl
  throw new Error(`Environment "${name}" is not available in the ${BUILD_FLAVOUR} build.`)
}

/** Saved sign-ins may still name an address that the server has given up. */
export function resolveLegacyServerUrl(url: string | null | undefined): string | undefined {
  if (!url) return undefined
  return FORMER_SERVER_URLS.includes(url.replace(/\/+$/, '')) ? SERVER_URL : url
}
