import { isTextKey, type Translate } from '@/foundation/i18n/translate'
import type { TextKey } from '@/foundation/strings'
import { withoutReversing } from '@/foundation/values/reversing-letters'
import { type AskedPermission, isVaultRequest } from './permission-request'
import { vaultRelativePath } from './vault-relative-path'

export function permissionTitle(request: AskedPermission, t: Translate): string {
  if (request.operation === 'network') return t('permission.requested.network')
  if (request.operation === 'exec') return t('permission.requested.exec')
  return t(isVaultRequest(request) ? 'permission.requested.vault' : 'permission.requested')
}

/** The kind of the target, shown in brackets before it. */
export function permissionTargetTag(request: AskedPermission, t: Translate): string {
  if (request.operation === 'network') return t('permission.target.network')
  if (request.operation === 'exec') return t('permission.target.exec')
  if (isVaultRequest(request)) return t('permission.target.vault')
  return t(request.isWithinWorkspace ? 'permission.target.workspace' : 'permission.target.external')
}

const namesNote = ({ operation }: AskedPermission) =>
  operation !== 'network' && operation !== 'exec'

export function permissionTargetPath(request: AskedPermission, t: Translate): string {
  const path = withoutReversing(request.path)
  if (!namesNote(request) || !isVaultRequest(request)) return path
  return (vaultRelativePath(path) ?? path) || t('permission.path.vault_root')
}

export function permissionDescription(request: AskedPermission, t: Translate): string {
  const path = isVaultRequest(request) && namesNote(request) && vaultRelativePath(request.path)
  if (typeof path !== 'string') return withoutReversing(request.description)
  const family = path === '' ? 'permission.desc.vault_root_' : 'permission.desc.vault_'
  const key = family + request.operation
  const known = isTextKey(key) ? key : (`${family}access` as TextKey)
  return t(known, { path: withoutReversing(path.replace(/\/$/, '')) })
}

function operationName(operation: string, t: Translate): string {
  const key = `permission.op.${operation}`
  return (isTextKey(key) ? t(key) : operation).toLowerCase()
}

/** What allowing it means. */
export function permissionHint(request: AskedPermission, t: Translate): string {
  const { operation, exec, isWithinWorkspace } = request
  if (operation === 'network') return t('permission.network_hint')
  if (operation === 'exec') {
    const hasNoSandbox = exec?.reason === 'sandbox-unavailable'
    return t(hasNoSandbox ? 'permission.exec_unavailable_hint' : 'permission.exec_hint')
  }
  const variables = { operation: operationName(operation, t) }
  if (isVaultRequest(request)) return t('permission.vault_hint', variables)
  const place = isWithinWorkspace ? 'permission.workspace.inside' : 'permission.workspace.outside'
  return `${t('permission.operation_hint', variables)} ${t(place)}`
}
