import { generateKeyPairSync, sign } from 'node:crypto'
import { strToU8, zipSync } from 'fflate'
import type { SignedInDevice } from '../test-server'
import type { Publisher } from './packages/publishers'

const BASE = '/api/client/miniapp'

/** The service as one device of a test sees it; paths begin behind its base. */
export function serviceOf(device: SignedInDevice) {
  const send = async (method: string, path: string, body?: unknown) => {
    const { status, data } = await device.send(method, BASE + path, body)
    // biome-ignore lint/suspicious/noExplicitAny: tests look into whatever comes
    return { status, data: data as any }
  }
  return {
    send,
    call: (pkg: string, method: string, params: object = {}) =>
      send('POST', `/apps/${pkg}/call`, { method, params, context: { tz: 'Europe/Berlin' } }),
    /** Asks for the follow-up of an answer until the call has its value. */
    async callToEnd(pkg: string, method: string, params: object = {}) {
      let { data } = await this.call(pkg, method, params)
      while (data.follow) data = (await this.call(pkg, data.follow.method, data.follow.params)).data
      return data.value
    },
    /** As the user does who has just read what the program asks for. */
    async agree(pkg: string) {
      await send('GET', `/apps/${pkg}/capabilities?host=web`)
      return send('POST', `/apps/${pkg}/capabilities`, { host: 'web' })
    },
    async import(bytes: Uint8Array, query = '') {
      const answer = await fetch(`${device.webUrl}${BASE}/import${query}`, {
        method: 'POST',
        headers: { authorization: `Bearer ${device.accessToken}` },
        body: new Uint8Array(bytes),
      })
      // biome-ignore lint/suspicious/noExplicitAny: tests look into whatever comes
      return { status: answer.status, data: (await answer.json()) as any }
    },
  }
}

type ProgramFiles = Record<string, string | object>

/** A package file as somebody may write it by hand. */
export function packageOf(files: ProgramFiles): Uint8Array {
  const entries = Object.entries(files).map(([path, content]) => [
    path,
    strToU8(typeof content === 'string' ? content : JSON.stringify(content)),
  ])
  return zipSync(Object.fromEntries(entries))
}

export const smallProgram = (name: string, more: object = {}): ProgramFiles => ({
  'manifest.json': { name, version: '1.0.0', pages: ['main'], ...more },
  'pages/main.html': `<h1>${name}</h1>`,
})

/** Somebody elsewhere, with a key of their own. */
export function strangePublisher(ns: string): Publisher {
  const { publicKey, privateKey } = generateKeyPairSync('ed25519')
  return {
    ns,
    publicKey: publicKey.export({ format: 'der', type: 'spki' }).toString('base64'),
    sign: (text) => sign(null, Buffer.from(text), privateKey).toString('base64'),
  }
}
