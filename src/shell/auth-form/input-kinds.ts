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
export const NUMBER_RULES: Record<string, (text: string) => string> = {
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
