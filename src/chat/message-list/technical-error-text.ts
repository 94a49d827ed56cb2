const READABLE_LENGTH = 240

const TECHNICAL_MARKS =
  /\binvocation\b|prisma|[\r\n]\s*at |\/app\/|\.db\b|ECONN|ETIMEDOUT|stack|(Type|Reference|Syntax)Error|at\s\w+\s*\(/i

/** Whether an error was written for engineers, not for the user. */
export const isTechnicalErrorText = (text: string) =>
  text.length > READABLE_LENGTH || TECHNICAL_MARKS.test(text)
