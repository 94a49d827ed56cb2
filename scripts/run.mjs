import { spawn } from 'node:child_process'
import { delimiter, resolve } from 'node:path'

// Finds the tools of the packages without npx, which would keep signals from them.
process.env.PATH = `${resolve('node_modules/.bin')}${delimiter}${process.env.PATH}`

const ENDING = ['SIGINT', 'SIGTERM']

/** Runs a command with its output passed through; resolves to its exit code. */
export function run(command, args) {
  const child = spawn(command, args, { stdio: 'inherit' })
  child.on('error', (error) => console.error(`${command}: ${error.message}`))
  return exitCode(child)
}

/** Runs a command and keeps what it prints; resolves to its exit code and output. */
export async function runQuietly(command, args, options = {}) {
  const child = spawn(command, args, { stdio: ['ignore', 'pipe', 'pipe'], ...options })
  let output = ''
  const keep = (text) => {
    output += text
  }
  child.stdout.on('data', keep)
  child.stderr.on('data', keep)
  child.on('error', (error) => keep(error.message))
  return { code: await exitCode(child), output }
}

/**
 * Whoever ends this process ends the command first: the prompt returns when its port is free and
 * its files are whole.
 */
function exitCode(child) {
  return new Promise((resolve) => {
    const end = (signal) => {
      child.once('close', () => process.exit(1))
      // Ctrl-C reaches the command from the terminal.
      if (signal !== 'SIGINT') child.kill(signal)
    }
    for (const signal of ENDING) process.on(signal, end)
    child.on('close', (code) => {
      for (const signal of ENDING) process.off(signal, end)
      resolve(code ?? 1)
    })
  })
}
