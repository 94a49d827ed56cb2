import { useState } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import type { AskedPermission } from './permission-request'
import {
  type AlwaysAllowScope,
  defaultPermissionScope,
  permissionScopeOptions,
} from './permission-scopes'
import './always-allow.css'

interface AlwaysAllowProps {
  request: AskedPermission
  onAllow: (scope: AlwaysAllowScope) => void
}

/** Allows the same from now on, as far as the user says; nothing where no way to say it is known. */
export function AlwaysAllow({ request, onAllow }: AlwaysAllowProps) {
  const { t } = useI18n()
  const options = permissionScopeOptions(request, t)
  const usual = options.find(({ value }) => value === defaultPermissionScope(request))
  const [scope, setScope] = useState((usual ?? options[0])?.value)
  if (!scope) return null
  return (
    <div className="m-always-allow">
      <select
        className="m-input"
        aria-label={t('permission.always_allow')}
        value={scope}
        onChange={({ target }) => setScope(target.value as AlwaysAllowScope)}
      >
        {options.map(({ value, label }) => (
          <option key={value} value={value}>
            {label}
          </option>
        ))}
      </select>
      <button type="button" className="m-button is-quiet" onClick={() => onAllow(scope)}>
        {t('permission.always_allow')}
      </button>
    </div>
  )
}
