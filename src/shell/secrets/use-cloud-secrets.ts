import { useEffect, useState } from 'react'
import type { SecretsOperation } from '@/api/secrets/cloud-secrets'
import { useClient } from '@/client/ClientProvider'
import { useLoad } from '@/foundation/async/use-load'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { ReadableError } from '@/foundation/network/failure-text'
import { savedSecretText, secretFailureText } from './cloud-secret-texts'

export type CloudSecrets = ReturnType<typeof useCloudSecrets>

/** The secrets kept at the server, loaded anew after each change and sign-in. */
export function useCloudSecrets() {
  const client = useClient()
  const i18n = useI18n()
  const [busy, setBusy] = useState(false)
  const [refusal, setRefusal] = useState('')
  const [notice, setNotice] = useState('')

  /** Null while nobody is signed in. */
  const loaded = useLoad('cloud-secrets', async () => {
    const result = await client.cloudSecrets({ op: 'overview' })
    if (result.ok) return result.overview
    if (result.code === 'NOT_SIGNED_IN' || result.status === 401) return null
    throw new ReadableError(secretFailureText(i18n, result))
  })
  const { reload } = loaded
  useEffect(() => client.onAuthStateChanged(() => void reload()), [client, reload])

  /** One at a time. Resolves to whether the server took the change. */
  async function change(operation: SecretsOperation): Promise<boolean> {
    setBusy(true)
    setRefusal('')
    setNotice('')
    try {
      const result = await client.cloudSecrets(operation)
      if (!result.ok) {
        setRefusal(secretFailureText(i18n, result))
        return false
      }
      if ('secret' in result) {
        setNotice(savedSecretText(i18n, result.secret.name, result.maskedMessages))
      }
      await reload()
      return true
    } finally {
      setBusy(false)
    }
  }

  return { ...loaded, error: refusal || loaded.error, notice, busy, change }
}
