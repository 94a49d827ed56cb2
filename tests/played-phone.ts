import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { Page } from '@playwright/test'
import { mimeTypeForPath } from '../src/foundation/values/file-kinds'
import type { DataFiles } from '../src/platform/files/files'
import { createMemoryFiles } from '../src/platform/files/files.memory'
import { stubPhoneFilesystem } from '../src/platform/files/phone-filesystem.stub'
import { stubNativeHttp } from '../src/platform/native-http.stub'

/** What a plugin of the phone answers, by the name of the method. */
type Plugin = Record<string, (options: never) => unknown>

export interface PlayedPhone {
  /** The calls that the app made, such as "App.exitApp". */
  calls: string[]
  /** Tells the app of something that happened to it. */
  tell: (plugin: string, eventName: string, event: object) => Promise<void>
}

/**
 * Makes the page believe that it runs on an Android phone: its requests, files and passwords go
 * through the phone's plugins, which this process plays. Called before the page is opened.
 */
export async function playPhone(page: Page): Promise<PlayedPhone> {
  const files = createMemoryFiles()
  const plugins = playPlugins(files)
  const fileServer = await serveFiles(files)
  page.once('close', fileServer.stop)
  const calls: string[] = []
  await page.exposeFunction('callPhone', async (plugin: string, method: string, options: never) => {
    calls.push(`${plugin}.${method}`)
    try {
      return { value: await plugins[plugin]?.[method]?.(options) }
    } catch (error) {
      return { error: String(error) }
    }
  })
  const methods = Object.entries(plugins).map(([name, plugin]) => [name, Object.keys(plugin)])
  await page.addInitScript(connectPhone, {
    plugins: methods as [string, string[]][],
    fileServerUrl: fileServer.url,
  })
  return {
    calls,
    tell: (...event) => page.evaluate((event) => window.tellApp(...event), event),
  }
}

/** As a phone's web view does, which shows its files in no frame. */
async function serveFiles(files: DataFiles) {
  const server = createServer(async ({ url = '' }, response) => {
    const path = decodeURI(url.replace(/\?.*/, '')).replace(/^.*?\/files\//, '')
    const content = await files.read(path).catch(() => null)
    response.writeHead(content ? 200 : 404, {
      'Content-Type': mimeTypeForPath(path) ?? 'application/octet-stream',
      'Cache-Control': 'no-cache',
      'Content-Security-Policy': "sandbox; frame-ancestors 'none'",
    })
    response.end(content)
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    stop: () => {
      server.closeAllConnections()
      server.close()
    },
  }
}

function playPlugins(files: DataFiles): Record<string, Plugin> {
  const passwords = new Map<string, string>()
  return {
    App: { getLaunchUrl: () => undefined, exitApp: () => undefined },
    CapacitorHttp: { request: stubNativeHttp.request },
    FileTransfer: {
      async downloadFile({ url, path }: { url: string; path: string }) {
        const content = await (await fetch(url)).arrayBuffer()
        await files.write(decodeURI(path).replace(/^.*?\/files\//, ''), new Uint8Array(content))
      },
    },
    Filesystem: { ...stubPhoneFilesystem(files) },
    LocalNotifications: { checkPermissions: () => ({ display: 'denied' }) },
    MiniprogShortcuts: { syncAppShortcuts: () => undefined, consumePendingShortcut: () => ({}) },
    Network: { getStatus: () => ({ connected: true, connectionType: 'wifi' }) },
    SecureStorage: {
      internalGetItem: ({ prefixedKey }: { prefixedKey: string }) => ({
        data: passwords.get(prefixedKey) ?? null,
      }),
      internalSetItem({ prefixedKey, data }: { prefixedKey: string; data: string }) {
        passwords.set(prefixedKey, data)
      },
      internalRemoveItem: ({ prefixedKey }: { prefixedKey: string }) => ({
        success: passwords.delete(prefixedKey),
      }),
    },
    StatusBar: {
      setStyle: () => undefined,
      setOverlaysWebView: () => undefined,
      setBackgroundColor: () => undefined,
    },
  }
}

type Listener = (event: object) => void

declare global {
  interface Window {
    callPhone: (
      plugin: string,
      method: string,
      options: unknown,
    ) => Promise<{ value?: unknown; error?: string }>
    tellApp: (plugin: string, eventName: string, event: object) => void
  }
}

interface PhoneParts {
  plugins: [name: string, methods: string[]][]
  fileServerUrl: string
}

/** Runs in the page before its own scripts, as the bridge of a phone's web view does. */
function connectPhone({ plugins, fileServerUrl }: PhoneParts): void {
  const listeners: { about: string; listener: Listener }[] = []
  const bridge = {
    getPlatform: () => 'android',
    convertFileSrc: (uri: string) => uri.replace('file://', fileServerUrl),
    PluginHeaders: plugins.map(([name, methods]) => ({
      name,
      methods: [
        { name: 'addListener', rtype: 'callback' },
        ...['removeListener', ...methods].map((method) => ({ name: method, rtype: 'promise' })),
      ],
    })),
    async nativePromise(plugin: string, method: string, options: unknown) {
      const { value, error } = await window.callPhone(plugin, method, options)
      if (error) throw new Error(error)
      return value
    },
    async nativeCallback(
      plugin: string,
      _method: string,
      { eventName }: { eventName: string },
      listener: Listener,
    ) {
      return String(listeners.push({ about: `${plugin} ${eventName}`, listener }))
    },
  }
  Object.assign(window, {
    androidBridge: {},
    Capacitor: bridge,
    tellApp(plugin: string, eventName: string, event: object) {
      for (const { about, listener } of listeners) {
        if (about === `${plugin} ${eventName}`) listener(event)
      }
    },
  })
}
