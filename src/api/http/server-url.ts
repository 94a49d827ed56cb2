/** Servers run for development listen for sockets on a port of their own. */
const WS_PORT_REMAP: Record<string, string> = { 3000: '3002', 13000: '13002', 13010: '13012' }

/** `path` begins with a slash. */
export function joinServerUrl(webUrl: string, path: string): string {
  return webUrl.replace(/\/+$/, '') + path
}

/** Throws when the web URL is not one. */
export function serverSocketUrl(webUrl: string, path: string): URL {
  const url = new URL(path, webUrl)
  url.protocol = url.protocol === 'https:' ? 'wss:' : 'ws:'
  url.port = WS_PORT_REMAP[url.port] ?? url.port
  return url
}
