import { type ChangeEvent, useEffect, useRef, useState } from 'react'
import { useReason } from '@/foundation/async/use-reason'
import type { JsonObject } from '@/foundation/values/json-values'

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

/** What was typed into a form, by the names of its fields. It outlives a look at the other form. */
export type TypedTexts = Partial<Record<string, string>>

/** The texts typed into a form of the sign-in page, and the request that it makes of them. */
export function useAuthForm<Name extends string>(
  initialValues: Record<Name, string>,
  typedTexts: TypedTexts,
  ensureAgreement: () => Promise<boolean>,
  initialError?: string,
) {
  const [values, setValues] = useState({ ...initialValues, ...typedTexts })
  const [busy, setBusy] = useState(false)
  const [notice, setNotice] = useState<Notice | undefined>(
    initialError ? { text: initialError, isError: true } : undefined,
  )

  const reasonOf = useReason()
  const noticeOf = ({ error, code }: Refusal): Notice => ({
    text: reasonOf(error),
    isError: true,
    code,
  })

  function change(changes: Partial<Record<Name, string>>): void {
    Object.assign(typedTexts, changes)
    setValues((before) => ({ ...before, ...changes }))
  }

  const field = (name: Name) => ({
    name,
    value: values[name],
    required: true,
    autoCapitalize: 'none',
    autoCorrect: 'off',
    spellCheck: false,
    onChange: (event: ChangeEvent<HTMLInputElement>) => {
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
      setNotice({ text: reasonOf(reason), isError: true })
    } finally {
      setBusy(false)
    }
  }

  return { values, change, field, busy, notice, noticeOf, setNotice, send }
}

/** Which of the offered ways the user has chosen, and how to choose another. */
export function useChosenMethod<Method extends string>(offered: readonly Method[], first: Method) {
  const [chosen, choose] = useState(first)
  const method = offered.includes(chosen) ? chosen : (offered[0] ?? chosen)
  // The server may say late what it offers; the form that is shown stays.
  if (method !== chosen) choose(method)
  return [method, choose] as const
}

const WAIT_S = 60

/**
 * The seconds until another message may be sent. They also pass while the app is in the background,
 * where the user goes to read the message.
 */
export function useResendWait() {
  const [secondsLeft, setSecondsLeft] = useState(0)
  const end = useRef(0)

  useEffect(() => {
    if (secondsLeft === 0) return
    const timer = setTimeout(() => {
      const left = Math.round((end.current - Date.now()) / 1000)
      // A clock that was set back must not make the wait any longer.
      setSecondsLeft(Math.max(0, Math.min(left, secondsLeft - 1)))
    }, 1000)
    return () => clearTimeout(timer)
  }, [secondsLeft])

  const start = () => {
    end.current = Date.now() + WAIT_S * 1000
    setSecondsLeft(WAIT_S)
  }
  return { secondsLeft, start }
}

/** What the phone's keyboard and its autofill need to know of a field. */

export const PHONE_INPUT = {
  type: 'tel',
  inputMode: 'numeric',
  autoComplete: 'tel-national',
} as const

export const CODE_INPUT = { inputMode: 'numeric', autoComplete: 'one-time-code' } as const

/**
 * Numbers are pasted as others write them, "+86 138-0013-8000". Only then comes the limit: the field's own
 * would cut digits off.
 */
const NUMBER_RULES: Record<string, (text: string) => string> = {
  phone: (text) =>
    text
      .replace(/[\s\-\u2010-\u2015()]/g, '')
      .replace(/^(?:\+|00)86/, '')
      .slice(0, 11),
  code: (text) => text.replace(/[\s-]/g, '').slice(0, 6),
}

export const USERNAME_INPUT = { autoComplete: 'username' } as const
export const EMAIL_INPUT = { type: 'email', autoComplete: 'email' } as const
export const PASSWORD_INPUT = { type: 'password', autoComplete: 'current-password' } as const
export const NEW_PASSWORD_INPUT = { type: 'password', autoComplete: 'new-password' } as const
