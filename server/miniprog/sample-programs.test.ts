import { expect, test } from 'vitest'
import { mendSamplePrograms } from './sample-programs'

test('the fields of programs installed earlier take letters again, and nothing else changes', () => {
  const page = (handler: string) => `<input id="name">
<script>
  name.onkeydown = (event) => ${handler}
  mine()
</script>`
  const texts = new Map([
    ['miniprog/a/pages/main.html', page("event.key === 'Enter' && !event.isComposing && add()")],
    ['miniprog/b/pages/main.html', page('{ hear(event) }')],
  ])
  const written: string[] = []
  mendSamplePrograms({
    list: () => [...texts.keys()].map((path) => ({ path, size: 1, syncSeq: 1 })),
    readText: (path) => texts.get(path),
    write(path, text) {
      written.push(path)
      texts.set(path, String(text))
    },
  })
  expect(written).toEqual(['miniprog/a/pages/main.html'])
  const script = texts.get('miniprog/a/pages/main.html')?.split(/<.?script>/)[1] ?? ''
  const name: { onkeydown?: (event: object) => unknown } = {}
  let calls = 0
  new Function('name', 'add', 'mine', script)(
    name,
    () => calls++,
    () => {},
  )
  expect(name.onkeydown?.({ key: 'a' })).not.toBe(false)
  name.onkeydown?.({ key: 'Enter' })
  name.onkeydown?.({ key: 'Enter', keyCode: 229 })
  expect(calls).toBe(1)
})
