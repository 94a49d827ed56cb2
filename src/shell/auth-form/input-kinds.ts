/** What the phone's keyboard and its autofill need to know of a field. */

export const PHONE_INPUT = {
  type: 'tel',
  inputMode: 'numeric',
  autoComplete: 'tel-national',
  maxLength: 11,
} as const

export const CODE_INPUT = {
  inputMode: 'numeric',
  autoComplete: 'one-time-code',
  maxLength: 6,
} as const

export const USERNAME_INPUT = { autoComplete: 'username' } as const
export const EMAIL_INPUT = { type: 'email', autoComplete: 'email' } as const
export const PASSWORD_INPUT = { type: 'password', autoComplete: 'current-password' } as const
export const NEW_PASSWORD_INPUT = { type: 'password', autoComplete: 'new-password' } as const
