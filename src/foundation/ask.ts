/** Asks the user to confirm; true for yes. */
export const ask = async (question: string): Promise<boolean> => window.confirm(question)

/**
 * For a question that comes a while after the tap: to one of a page in the background, the browser
 * itself would say no. So it waits until the user is back.
 */
export async function askWhenSeen(question: string): Promise<boolean> {
  if (document.hidden) {
    await new Promise((resolve) =>
      document.addEventListener('visibilitychange', resolve, { once: true }),
    )
  }
  return ask(question)
}

/** Tells the user something that must be read. */
export const alertUser = async (message: string): Promise<void> => window.alert(message)
