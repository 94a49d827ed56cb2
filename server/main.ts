import { BrokenStateError } from './core/state/state-folder'
import { warnWhenUnreachable } from './model/endpoint-model'
import { startOrbelServer } from './orbel-server'
import { readSettings, SettingsError } from './settings'

function explain(error: NodeJS.ErrnoException): string | undefined {
  if (error.code === 'EADDRINUSE') {
    return 'The port is in use, perhaps by another Orbel. Stop it, or start this one beside it: PORT=8788 ORBEL_STATE=/tmp/orbel npm start'
  }
  if (error.code === 'EACCES') return `Access was refused: ${error.message}`
  const isExpected = error instanceof SettingsError || error instanceof BrokenStateError
  return isExpected ? error.message : undefined
}

try {
  const settings = readSettings(process.env, process.argv.slice(2))
  const server = await startOrbelServer(settings)
  const end = () => void server.stop().finally(() => process.exit(0))
  process.once('SIGINT', end)
  process.once('SIGTERM', end)
  process.once('exit', server.save)

  console.log(`
  Orbel is running at ${server.url}

  Choose "Password" and sign in as "demo" with "${settings.demoPassword}".
  The answers come from ${settings.model?.name ?? 'a built-in script; send /play to see what it can do'}.
`)
  if (settings.model) void warnWhenUnreachable(settings.model)
} catch (error) {
  console.error(explain(error as NodeJS.ErrnoException) ?? error)
  process.exit(1)
}
