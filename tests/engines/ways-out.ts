import { packageOf, serviceOf, smallProgram } from '../../server/miniprog/test-programs'
import type { OrbelServer } from '../../server/orbel-server'
import { signInTo } from '../../server/test-server'
import { openTrap } from '../neighbour/trap'

/**
 * A mini program that tries the ways out which only these browsers have. Its page stays only if it gets no
 * new window, and nobody may come to the trap.
 */
export async function installWaysOut(server: OrbelServer) {
  const trap = await openTrap()
  const content = `<p></p><script>
    // Firefox draws with parts of other documents, to which the page's policy doesn't apply.
    const drawing = '<?xml version="1.0"?><svg xmlns="http://www.w3.org/2000/svg"><style>@import "${trap.url}";</style><g id="a"/></svg>'
    addEventListener('load', () => {
      // WebKit gives the page another window for what an address has written.
      setTimeout(() => { location.href = 'javascript:"<h1>Out</h1>"' })
      setTimeout(() => {
        document.querySelector('p').textContent = 'Still here'
        // Each leaves an entry in the history of the app.
        for (const page of [1, 2, 3, 4]) location.hash = page
      }, 500)
      for (const type of ['*/*', 'image/png, */*', 'image/svg+xml']) {
        const address = URL.createObjectURL(new Blob([drawing], { type }))
        document.body.insertAdjacentHTML('beforeend', '<svg><use href="' + address + '#a"/></svg>')
      }
    })
  </script>`
  const service = serviceOf(await signInTo(server, { deviceId: 'other-device' }))
  await service.import(packageOf({ ...smallProgram('Ways out'), 'pages/main.html': content }))
  return trap
}
