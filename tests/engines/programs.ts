import { type ChildProcess, spawn } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { PATIENCE_MS } from './browser'

/** The programs that a browser consists of, in a home of their own; they end together. */
export class Programs {
  readonly home = mkdtempSync(join(tmpdir(), 'orbel-browser-'))
  private readonly started: ChildProcess[] = []

  /** Resolves to what the pattern finds in the program's output; without one, at once. */
  start(command: string, args: string[], env: object = {}, ready?: RegExp): Promise<string> {
    const child = spawn(command, args, {
      env: { ...process.env, HOME: this.home, XDG_RUNTIME_DIR: this.home, ...env },
      stdio: ['ignore', 'pipe', 'pipe'],
    })
    this.started.unshift(child)
    // Playwright ends a test that takes too long without a word.
    process.once('exit', () => child.kill('SIGKILL'))
    return new Promise((resolve, reject) => {
      let output = ''
      const read = (text: Buffer) => {
        output += text
        const found = ready?.exec(output)
        if (found) resolve(found[1] ?? '')
      }
      child.stdout.on('data', read)
      child.stderr.on('data', read)
      child.on('spawn', () => ready || resolve(''))
      child.on('error', reject)
      setTimeout(() => reject(new Error(`${command} says nothing: ${output}`)), PATIENCE_MS).unref()
      child.on('exit', () => reject(new Error(`${command} has ended: ${output}`)))
    })
  }

  async end(): Promise<void> {
    for (const child of this.started) {
      const ended = new Promise((resolve) => child.once('exit', resolve))
      // Nothing of them is needed any more, so they need no time to tidy up.
      if (child.exitCode === null && child.kill('SIGKILL')) await ended
    }
    rmSync(this.home, { recursive: true, force: true, maxRetries: 5 })
  }
}
