import { useCallback, useEffect, useState } from 'react'
import { useClient } from '@/client/ClientProvider'
import { AlwaysAllow } from '@/computer/permission/AlwaysAllow'
import {
  permissionDescription,
  permissionTargetPath,
  permissionTargetTag,
} from '@/computer/permission/permission-texts'
import type {
  PermissionDecision,
  PermissionRequest,
  PermissionScope,
} from '@/engine/permission-store'
import { ModalDialog } from '@/foundation/dialogs/ModalDialog'
import { useI18n } from '@/foundation/i18n/I18nProvider'

/** An agent's tool waits for this answer, so it stands above everything else. */
export function PermissionRequestPopup() {
  const { current, answer } = usePermissionRequests()
  if (!current) return null
  return (
    <PermissionQuestion
      key={current.id}
      request={current}
      onAnswer={(decision, scope) => void answer(current.id, decision, scope)}
    />
  )
}

interface PermissionQuestionProps {
  request: PermissionRequest
  onAnswer: (decision: PermissionDecision, scope?: PermissionScope) => void
}

function PermissionQuestion({ request, onAnswer }: PermissionQuestionProps) {
  const { t } = useI18n()

  return (
    <ModalDialog
      level="permission"
      title={t('permission.requested')}
      ignoreBackdrop
      comesByItself
      actions={
        <>
          <button type="button" className="m-button" onClick={() => onAnswer('deny')}>
            {t('permission.deny')}
          </button>
          <button type="button" className="m-button is-primary" onClick={() => onAnswer('allow')}>
            {t('permission.allow_once')}
          </button>
        </>
      }
    >
      <div className="m-dialog-texts">
        <p>{permissionDescription(request, t)}</p>
        <p>
          <code>
            [{permissionTargetTag(request, t)}] {permissionTargetPath(request, t)}
          </code>
        </p>
        <AlwaysAllow
          request={request}
          onAllow={(scope) => onAnswer('always-allow', scope as PermissionScope)}
        />
      </div>
    </ModalDialog>
  )
}

/** What the phone's own agents ask to be allowed, the oldest first. */
function usePermissionRequests() {
  const client = useClient()
  const [pending, setPending] = useState<PermissionRequest[]>([])

  useEffect(() => {
    const readPending = async () => {
      const { pendingRequests } = await client.getPermissionSummary()
      setPending(pendingRequests)
    }
    void readPending()
    const stopAsking = client.onPermissionRequest(() => void readPending())
    // A reply that is stopped takes its requests along.
    const stopFollowing = client.onChatStream(({ type }) => {
      if (type === 'stopped') void readPending()
    })
    return () => {
      stopAsking()
      stopFollowing()
    }
  }, [client])

  const answer = useCallback(
    async (requestId: string, decision: PermissionDecision, scope?: PermissionScope) => {
      try {
        await client.respondToPermission(requestId, decision, scope)
        setPending((requests) => requests.filter(({ id }) => id !== requestId))
      } catch (error) {
        console.error('Failed to respond to permission request', error)
      }
    },
    [client],
  )

  return { current: pending[0], answer }
}
