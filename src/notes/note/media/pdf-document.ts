import {
  GlobalWorkerOptions,
  getDocument,
  type PDFDocumentProxy,
} from 'pdfjs-dist/legacy/build/pdf.mjs'
import workerUrl from 'pdfjs-dist/legacy/build/pdf.worker.min.mjs?url'

/**
 * What PDFs take for granted on the reader's side: without the first, Chinese texts are blank
 * pages, without the second those whose fonts are not in the file.
 */
const CHARACTER_MAPS = import.meta.glob<string>('/node_modules/pdfjs-dist/cmaps/*.bcmap', {
  query: '?url&no-inline',
  import: 'default',
  eager: true,
})
const STANDARD_FONTS = import.meta.glob<string>(
  '/node_modules/pdfjs-dist/standard_fonts/*.{pfb,ttf}',
  {
    query: '?url&no-inline',
    import: 'default',
    eager: true,
  },
)
/** The decoders of scanned pages. */
const DECODERS = import.meta.glob<string>('/node_modules/pdfjs-dist/wasm/*.wasm', {
  query: '?url&no-inline',
  import: 'default',
  eager: true,
})

async function fetchFrom(files: Record<string, string>, name: string): Promise<Uint8Array> {
  const [, url = ''] = Object.entries(files).find(([path]) => path.endsWith(`/${name}`)) ?? []
  const response = await fetch(url)
  if (!url || !response.ok) throw new Error(`The PDF viewer has no file "${name}".`)
  return new Uint8Array(await response.arrayBuffer())
}

class CharacterMaps {
  async fetch({ name }: { name: string }) {
    return { cMapData: await fetchFrom(CHARACTER_MAPS, `${name}.bcmap`), isCompressed: true }
  }
}

class StandardFonts {
  fetch({ filename }: { filename: string }) {
    return fetchFrom(STANDARD_FONTS, filename)
  }
}

class Decoders {
  fetch({ filename }: { filename: string }) {
    return fetchFrom(DECODERS, filename)
  }
}

export function openPdf(url: string): { document: Promise<PDFDocumentProxy>; close: () => void } {
  GlobalWorkerOptions.workerSrc = workerUrl
  const task = getDocument({
    url,
    CMapReaderFactory: CharacterMaps,
    StandardFontDataFactory: StandardFonts,
    WasmFactory: Decoders,
    useWorkerFetch: false,
    // A file of the vault is at hand as a whole.
    disableRange: true,
    disableStream: true,
    isEvalSupported: false,
  })
  return { document: task.promise, close: () => void task.destroy() }
}
