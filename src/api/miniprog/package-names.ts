const PLAIN_NAME = /^[a-z][a-z0-9-]{1,39}$/
const DOTTED_NAME = /^(?=.{5,64}$)[a-z][a-z0-9-]{0,29}(?:\.[a-z][a-z0-9-]{0,29}){2,4}$/
/** The server keeps a folder of this name beside those of the mini programs. */
const RESERVED = 'backup'

export function isValidMiniprogPackageName(name: unknown): name is string {
  return (
    typeof name === 'string' &&
    name !== RESERVED &&
    (PLAIN_NAME.test(name) || DOTTED_NAME.test(name))
  )
}
