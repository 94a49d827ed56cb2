/** Lets so many tasks run at the same time. The others wait for their turn, the first one first. */
export function takeTurns(
  atOnce: number,
): <Result>(task: () => Promise<Result>) => Promise<Result> {
  const waiting: (() => void)[] = []
  let free = atOnce

  return async (task) => {
    if (free > 0) free -= 1
    else await new Promise<void>((begin) => waiting.push(begin))
    try {
      return await task()
    } finally {
      const beginNext = waiting.shift()
      if (beginNext) beginNext()
      else free += 1
    }
  }
}
