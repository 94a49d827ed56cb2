const AT_ONCE = 32

/**
 * Works on a few files at a time and yields the results in the order of the files: with thousands
 * of notes the waits for each would add up. A file whose work fails is passed over.
 */
export async function* fewAtOnce<Item, Result>(
  items: Iterable<Item>,
  work: (item: Item) => Promise<Result>,
): AsyncGenerator<Result> {
  const waiting = items[Symbol.iterator]()
  const started: Promise<{ result: Result } | null>[] = []

  function startNext(): void {
    const next = waiting.next()
    if (next.done) return
    started.push(
      work(next.value).then(
        (result) => ({ result }),
        () => null,
      ),
    )
  }

  for (let i = 0; i < AT_ONCE; i++) startNext()
  for (let first = started.shift(); first; first = started.shift()) {
    const outcome = await first
    startNext()
    if (outcome) yield outcome.result
  }
}
