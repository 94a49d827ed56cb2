import { BrokenStateError } from './core/state-folder'
import { startOrbelServer } from './orbel-server'
import { readSettings, SettingsError } from './settings'

function explain(error: NodeJS.ErrnoException): string | undefined {
  if (error.code === 'EADDRINUSE') {
    return 'The port is in use, perhaps by another Orbel. Stop it, or choose another: PORT=8788 npm start'
  }
  if (error.code === 'EACCES') return `Access was refused: ${error.message}`
  return error instanceof SettingsError || error instanceof BrokenStateError
    ? error.message
    : undefined
}

try {
  const settings = readSettings(process.env, process.argv.slice(2))
  const server = await startOrbelServer(settings)
  const end = () => void server.stop().finally(() => process.exit(0))
  process.once('SIGINT', end)
  process.once('SIGTERM', end)

  console.log(`
  Orbel is running at ${server.url}

  Sign in as "demo" with the password "${settings.demoPassword}".
  The answers come from ${settings.model?.name ?? 'a built-in scripted model (send it /play)'}.
`)
} catch (error) {
  const message = explain(error as NodeJS.ErrnoException)
  console.error(message ?? error)
  process.exit(1)
}
