/** Tells one load of the page from the next in the logs. */
export const newBootId = () =>
  `${Date.now().toString(36)}-${Math.random().toString(36).slice(2, 8)}`
