import { type ChangeEvent, useState } from 'react'
import { errorText } from '@/foundation/async/error-text'
import type { JsonObject } from '@/foundation/values/json-values'
import { NUMBER_RULES } from './input-kinds'

/** What a form has to say to the user. */
export interface Notice {
  text: string
  isError?: boolean
  /** The field that must be corrected; the text then stands below it. */
  field?: string
  /** The server's code of the error. */
  code?: string
}

interface Refusal {
  error: string
  code?: string
}

export function isRefused(answer: JsonObject | Refusal): answer is Refusal {
  return Boolean(answer.error)
}

export const noticeOf = ({ error, code }: Refusal): Notice => ({ text: error, isError: true, code })

/** The texts typed into a form of the sign-in page, and the request that it makes of them. */
export function useAuthForm<Name extends string>(
  initialValues: Record<Name, string>,
  ensureAgreement: () => Promise<boolean>,
  initialError?: string,
) {
  const [values, setValues] = useState(initialValues)
  const [typed, setTyped] = useState(false)
  const [busy, setBusy] = useState(false)
  const [notice, setNotice] = useState<Notice | undefined>(
    initialError ? { text: initialError, isError: true } : undefined,
  )

  const change = (changes: Partial<Record<Name, string>>) =>
    setValues((before) => ({ ...before, ...changes }))

  const field = (name: Name) => ({
    name,
    value: values[name],
    required: true,
    autoCapitalize: 'none',
    autoCorrect: 'off',
    spellCheck: false,
    onChange: (event: ChangeEvent<HTMLInputElement>) => {
      setTyped(true)
      const { value } = event.target
      change({ [name]: NUMBER_RULES[name]?.(value) ?? value } as Partial<Record<Name, string>>)
    },
  })

  /** Runs the request once the user has agreed to the terms; it returns what the user is to know. */
  async function send(request: () => Promise<Notice | undefined>): Promise<void> {
    setNotice(undefined)
    if (!(await ensureAgreement())) return
    setBusy(true)
    try {
      setNotice(await request())
    } catch (reason) {
      setNotice({ text: errorText(reason), isError: true })
    } finally {
      setBusy(false)
    }
  }

  return { values, typed, change, field, busy, notice, setNotice, send }
}
