/** Letters that nobody sees and that turn around those after them: "fdp.exe" reads "exe.pdf". */
const REVERSING = /[\u202A-\u202E\u2066-\u2069]/g

/** For what the user must judge: each letter stands where it is. */
export const withoutReversing = (text: string) => text.replace(REVERSING, '\uFFFD')

/** Whether a line would read otherwise than it is: it has a second line, or letters that turn others round. */
export const misleads = (line: string) =>
  /[\p{Cc}\u2028\u2029]/u.test(line) || withoutReversing(line) !== line
