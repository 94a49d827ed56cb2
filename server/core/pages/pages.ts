import { existsSync } from 'node:fs'
import type { IncomingMessage, Server, ServerResponse } from 'node:http'
import { serveStatic } from '@hono/node-server/serve-static'
import { compress } from 'hono/compress'
import type { OpenRoutes } from '../server-core'

const FOLDER = process.env.ORBEL_PAGES ?? '.cache/pages'
const START_PAGE = `${FOLDER}/index.html`
const NOT_BUILT = 'The pages are not built yet. Start the server with "npm start".'

/** The built app. Files under assets/ carry a hash in their name and never change. */
export function serveBuiltPages(app: OpenRoutes): void {
  if (!existsSync(START_PAGE)) {
    app.get('/*', (c) => c.text(NOT_BUILT, 503))
    return
  }
  app.use('/assets/*', compress())
  // Pages are never fetched in parts, and an odd range would fail.
  app.use('/*', (c, next) => {
    c.req.raw.headers.delete('range')
    return next()
  })
  app.use(
    '/*',
    serveStatic({
      root: FOLDER,
      onFound: (path, c) => {
        const lasting = path.includes('/assets/')
        c.header('Cache-Control', lasting ? 'public, max-age=31536000, immutable' : 'no-cache')
      },
    }),
  )
  app.get('/*', async (c, next) => {
    if (!c.req.header('accept')?.includes('text/html')) return c.notFound()
    c.header('Cache-Control', 'no-cache')
    return serveStatic({ path: START_PAGE })(c, next)
  })
}

/** Nothing else of the project is sent out: the server's state lies beside them. */
const PAGE_SOURCES = ['index.html', 'src', 'tests', 'node_modules']

interface DevelopmentPages {
  handle(request: IncomingMessage, response: ServerResponse): void
  close(): Promise<void>
}

/** The app straight from its sources; the open page follows every change. */
export async function serveDevelopmentPages(server: Server): Promise<DevelopmentPages> {
  const { createServer } = await import('vite')
  const vite = await createServer({
    logLevel: 'warn',
    server: { middlewareMode: true, hmr: { server }, fs: { allow: PAGE_SOURCES } },
  })
  return {
    handle(request, response) {
      response.setHeader('Content-Security-Policy', "frame-ancestors 'self'")
      response.setHeader('Connection', 'close')
      vite.middlewares(request, response)
    },
    close: () => vite.close(),
  }
}
