import { useId } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { useQuestionGuard } from '@/foundation/layout/taps/use-question-guard'
import { withoutReversing } from '@/foundation/values/reversing-letters'
import '@/talk/interactions/interactions.css'
import type { HarnessPermissionRequest, PermissionDecision } from '../link/harness-records'
import { AlwaysAllow } from '../permission/AlwaysAllow'
import { isVaultRequest } from '../permission/permission-request'
import {
  permissionDescription,
  permissionHint,
  permissionTargetPath,
  permissionTargetTag,
  permissionTitle,
} from '../permission/permission-texts'
import './permission-prompt.css'

interface ComputerPermissionPromptProps {
  request: HarnessPermissionRequest
  onRespond: (decision: PermissionDecision, scope?: string) => void
}

/** What the agent on the computer wants to do, in the conversation in which it waits. */
export function ComputerPermissionPrompt({ request, onRespond }: ComputerPermissionPromptProps) {
  const { t } = useI18n()
  const titleId = useId()
  const guard = useQuestionGuard()
  const { operation, path, exec } = request
  return (
    <section role="alertdialog" aria-labelledby={titleId} className="m-interaction" {...guard}>
      <div className="m-interaction-form">
        <h3 id={titleId} className="m-interaction-heading">
          {permissionTitle(request, t)}
        </h3>
        {isVaultRequest(request) && <p>{permissionDescription(request, t)}</p>}
        {exec?.justification && (
          <p>{t('permission.exec_justification', { reason: exec.justification })}</p>
        )}
        {operation === 'exec' ? (
          <pre className="m-permission-target">{withoutReversing(exec?.command ?? path)}</pre>
        ) : (
          <code className="m-permission-target">
            [{permissionTargetTag(request, t)}] {permissionTargetPath(request, t)}
          </code>
        )}
        <p className="m-interaction-footnote">{permissionHint(request, t)}</p>
        <div className="m-permission-answers">
          <button type="button" className="m-button" onClick={() => onRespond('deny')}>
            {t('permission.deny')}
          </button>
          <button type="button" className="m-button is-primary" onClick={() => onRespond('allow')}>
            {t('permission.allow_once')}
          </button>
        </div>
        <AlwaysAllow request={request} onAllow={(scope) => onRespond('always-allow', scope)} />
      </div>
    </section>
  )
}
