/** A chosen file may come a moment after the page has its focus back. */
const CLOSED_AFTER_MS = 2_000

/** Lets the user choose one file of the device; null when they choose none. */
export function pickLocalFile(): Promise<File | null> {
  const input = document.createElement('input')
  input.type = 'file'
  input.hidden = true
  document.body.append(input)
  const stop = new AbortController()
  return new Promise((resolve) => {
    function finish(): void {
      stop.abort()
      input.remove()
      resolve(input.files?.[0] ?? null)
    }
    input.addEventListener('change', finish, stop)
    input.addEventListener('cancel', finish, stop)
    // Older web views tell nothing when the dialog is closed: only the focus returns.
    window.addEventListener('focus', () => setTimeout(finish, CLOSED_AFTER_MS), stop)
    input.click()
  })
}
