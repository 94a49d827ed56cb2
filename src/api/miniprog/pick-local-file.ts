/** Lets the user choose one file of the device; null when they choose none. */
export function pickLocalFile(): Promise<File | null> {
  const input = document.createElement('input')
  input.type = 'file'
  input.hidden = true
  document.body.append(input)
  return new Promise((resolve) => {
    function finish(): void {
      input.remove()
      resolve(input.files?.[0] ?? null)
    }
    input.addEventListener('change', finish, { once: true })
    input.addEventListener('cancel', finish, { once: true })
    input.click()
  })
}
