import type { Translate } from '@/foundation/i18n/translate'
import { withoutReversing } from '@/foundation/values/reversing-letters'
import { type AskedPermission, isVaultRequest } from './permission-request'
import { permissionTargetPath } from './permission-texts'
import { quoteShellTokens, tokenizeShellCommand } from './shell-words'
import { vaultRelativePath } from './vault-relative-path'

/** How far "always allow" reaches. */
export type AlwaysAllowScope =
  'endpoint' | 'host' | 'prefix' | 'exact' | 'directory' | 'file' | 'vault'

interface ScopeOption {
  value: AlwaysAllowScope
  label: string
}

/** An asterisk that reads as "everything in it", not as part of a name. */
const EVERYTHING = '/∗'

function formatNetworkTarget(host: string, port?: number): string {
  const name = host.toLowerCase()
  const address = name.includes(':') && !name.startsWith('[') ? `[${name}]` : name
  return port === undefined ? address : `${address}:${port}`
}

/** Computers name their files with either separator. */
const folderOf = (path: string) =>
  path.slice(0, Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\'), 0))

function networkOptions({ network, path }: AskedPermission, t: Translate): ScopeOption[] {
  const host = network?.host || path
  const anyPort = t('permission.scope.any_port', { host: formatNetworkTarget(host) })
  const options: ScopeOption[] = [{ value: 'host', label: anyPort }]
  if (network?.port !== undefined) {
    options.unshift({ value: 'endpoint', label: formatNetworkTarget(host, network.port) })
  }
  return options
}

function commandOptions({ exec }: AskedPermission, t: Translate): ScopeOption[] {
  if (exec?.tool !== 'shell.run') return []
  const options: ScopeOption[] = []
  const { suggestedPrefix: prefix, command } = exec
  if (prefix) options.push({ value: 'prefix', label: t('permission.scope.prefix', { prefix }) })
  const words = command && tokenizeShellCommand(command)
  if (words) {
    const label = t('permission.scope.exact', { command: quoteShellTokens(words) })
    options.push({ value: 'exact', label })
  }
  return options
}

function fileOptions(request: AskedPermission, t: Translate): ScopeOption[] {
  const isVault = isVaultRequest(request)
  const notePath = isVault ? vaultRelativePath(request.path) : null
  const options: ScopeOption[] = []
  if (!isVault) {
    const folder = folderOf(request.path) || request.path
    options.push({ value: 'directory', label: folder + EVERYTHING })
  } else if (notePath) {
    const folder = folderOf(notePath)
    const label = folder ? folder + EVERYTHING : t('permission.path.vault_root')
    options.push({ value: 'directory', label })
  }
  if (notePath !== '') options.push({ value: 'file', label: permissionTargetPath(request, t) })
  if (isVault) options.push({ value: 'vault', label: t('permissions.center.entire_vault') })
  return options
}

/** The choices beside "Always allow"; with none of them it is not offered. */
export function permissionScopeOptions(request: AskedPermission, t: Translate): ScopeOption[] {
  return optionsOf(request, t).map(({ value, label }) => ({
    value,
    label: withoutReversing(label),
  }))
}

function optionsOf(request: AskedPermission, t: Translate): ScopeOption[] {
  if (request.operation === 'network') return networkOptions(request, t)
  if (request.operation === 'exec') return commandOptions(request, t)
  return fileOptions(request, t)
}

export function defaultPermissionScope(request: AskedPermission): AlwaysAllowScope {
  const { operation, network, exec } = request
  if (operation === 'network') return network?.port === undefined ? 'host' : 'endpoint'
  if (operation === 'exec') return exec?.suggestedPrefix ? 'prefix' : 'exact'
  return isVaultRequest(request) ? 'vault' : 'directory'
}
