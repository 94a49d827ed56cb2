/** Asks the user to confirm; true for yes. */
export const ask = async (question: string): Promise<boolean> => window.confirm(question)

/** Tells the user something that must be read. */
export const alertUser = async (message: string): Promise<void> => window.alert(message)
