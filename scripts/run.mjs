import { spawn } from 'node:child_process'
import { delimiter, resolve } from 'node:path'

// Finds the tools of the packages without npx, which would keep signals from them.
process.env.PATH = `${resolve('node_modules/.bin')}${delimiter}${process.env.PATH}`

const ENDING = ['SIGINT', 'SIGTERM']

/**
 * Runs a command with its output passed through; resolves to its exit code. Whoever ends this
 * process ends the command first: the prompt returns when its port is free.
 */
export function run(command, args) {
  return new Promise((resolve) => {
    const child = spawn(command, args, { stdio: 'inherit' })
    const end = (signal) => {
      child.once('close', () => process.exit(1))
      // Ctrl-C reaches the command from the terminal.
      if (signal !== 'SIGINT') child.kill(signal)
    }
    for (const signal of ENDING) process.on(signal, end)
    child.on('error', (error) => console.error(`${command}: ${error.message}`))
    child.on('close', (code) => {
      for (const signal of ENDING) process.off(signal, end)
      resolve(code ?? 1)
    })
  })
}

/** Runs a command and keeps what it prints; resolves to its exit code and output. */
export function runQuietly(command, args, options = {}) {
  return new Promise((resolve) => {
    const child = spawn(command, args, { stdio: ['ignore', 'pipe', 'pipe'], ...options })
    let output = ''
    child.stdout.on('data', (chunk) => {
      output += chunk
    })
    child.stderr.on('data', (chunk) => {
      output += chunk
    })
    child.on('error', (error) => resolve({ code: 127, output: error.message }))
    child.on('exit', (code) => resolve({ code: code ?? 1, output }))
  })
}
