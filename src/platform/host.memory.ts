import { createMemoryCredentials } from './credentials/credentials.memory'
import { createMemoryFiles } from './files/files.memory'
import type { Host } from './host'
import { withoutPhone } from './without-phone'

/** A host for tests: files and secrets in memory, always online, nothing outside the app. */
export function createMemoryHost(parts: Partial<Host> = {}): Host {
  const never = () => () => undefined
  return {
    files: createMemoryFiles(),
    credentials: createMemoryCredentials(),
    app: {
      takeLaunchUrl: async () => null,
      onUrlOpen: never,
      onActiveChange: never,
      onBackButton: never,
      keepBackSteps: () => undefined,
      exit: async () => undefined,
    },
    network: {
      state: async () => ({ connected: true, connectionType: 'wifi' }),
      onChange: never,
    },
    outside: {
      openInAppBrowser: async () => undefined,
      openFile: async () => undefined,
    },
    ...withoutPhone,
    ...parts,
  }
}
