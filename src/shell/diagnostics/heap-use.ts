interface HeapFigures {
  usedJSHeapSize: number
  jsHeapSizeLimit: number
}

const inMegabytes = (bytes: number | undefined) =>
  bytes === undefined ? null : Math.round(bytes / 1024 / 1024)

/** Memory of the page's scripts in MiB; null in web views that don't tell. */
export function heapUse(): { usedMb: number | null; limitMb: number | null } {
  const { memory } = performance as { memory?: HeapFigures }
  return {
    usedMb: inMegabytes(memory?.usedJSHeapSize),
    limitMb: inMegabytes(memory?.jsHeapSizeLimit),
  }
}
