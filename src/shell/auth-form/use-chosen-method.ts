import { useState } from 'react'

/** Which of the offered ways the user has chosen, and how to choose another. */
export function useChosenMethod<Method extends string>(
  offered: readonly Method[],
  first: Method,
  isFormTouched: boolean,
) {
  const [chosen, choose] = useState(first)
  const method = offered.includes(chosen) ? chosen : (offered[0] ?? chosen)
  // The server may say late what it offers; the form that is being filled in stays.
  if (isFormTouched && method !== chosen) choose(method)
  return [method, choose] as const
}
