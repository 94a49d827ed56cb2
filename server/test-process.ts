import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { createInterface } from 'node:readline'
import { onTestFinished } from 'vitest'
import { DEMO_PASSWORD } from './test-server'

/** A process that ends with the test; resolves with the first output that it is waited for. */
export async function startProcess(command: string, stateFolder: string, awaited: RegExp) {
  const env = {
    ...process.env,
    PORT: '0',
    ORBEL_STATE: stateFolder,
    ORBEL_DEMO_PASSWORD: DEMO_PASSWORD,
  }
  const child = spawn('sh', ['-c', command], { env, stdio: ['ignore', 'pipe', 'pipe'] })
  onTestFinished(() => void child.kill('SIGKILL'))
  for await (const line of createInterface({ input: child.stdout })) {
    const found = awaited.exec(line)
    if (found) return { child, found: found[1] ?? found[0] }
  }
  return { child }
}

/** A whole server in a process of its own, so that it can be killed. */
export async function startServerProcess(stateFolder: string, limit = '') {
  const command = `${limit} exec node --import tsx server/main.ts`
  const { child, found: url = '' } = await startProcess(command, stateFolder, /running at (\S+)/)
  return { child, url }
}

export async function kill(child: ChildProcess): Promise<void> {
  const ended = once(child, 'exit')
  child.kill('SIGKILL')
  await ended
}
