import type { PDFDocumentProxy, PDFPageProxy } from 'pdfjs-dist'
import { TextLayer } from 'pdfjs-dist/legacy/build/pdf.mjs'
import { useEffect, useRef, useState } from 'react'
import { useClient } from '@/client/ClientProvider'
import { useLatest } from '@/foundation/async/use-latest'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { revokeMediaUrl } from './media-urls'
import { openPdf } from './pdf-document'
import './pdf.css'
import { usePinchZoom } from './use-pinch-zoom'

interface MobilePdfViewerProps {
  path: string
  onError: () => void
}

/** Shows the pages of a PDF one below the other. */
export function MobilePdfViewer({ path, onError }: MobilePdfViewerProps) {
  const { t } = useI18n()
  const client = useClient()
  const latestOnError = useLatest(onError)
  const [pages, setPages] = useState<PDFPageProxy[]>()
  const { scroller, width } = usePinchZoom()

  useEffect(() => {
    let isWanted = true
    let url = ''
    let close = () => {}
    const open = async () => {
      url = await client.vaultGetMediaUrl(path)
      if (!isWanted) return revokeMediaUrl(url)
      const pdf = openPdf(url)
      close = pdf.close
      const read = await readPages(await pdf.document)
      if (isWanted) setPages(read)
    }
    open().catch((error) => {
      if (!isWanted) return
      console.warn(`[vault] "${path}" cannot be shown:`, error)
      latestOnError.current()
    })
    return () => {
      isWanted = false
      close()
      revokeMediaUrl(url)
    }
  }, [client, path, latestOnError])

  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys scroll it
    <div ref={scroller} className="m-pdf" tabIndex={0}>
      {!pages && <p className="m-pdf-loading">{t('mobile.pdf.loading')}</p>}
      {pages?.map((page) => (
        <PdfPage key={page.pageNumber} page={page} width={width} />
      ))}
    </div>
  )
}

const readPages = (pdf: PDFDocumentProxy): Promise<PDFPageProxy[]> =>
  Promise.all(Array.from({ length: pdf.numPages }, (_, index) => pdf.getPage(index + 1)))

/** Beyond this, phones refuse a canvas or run out of memory. */
const MAX_CANVAS_PIXELS = 16_000_000

function PdfPage({ page, width }: { page: PDFPageProxy; width: number }) {
  const frame = useRef<HTMLDivElement>(null)
  const isNear = useIsNear(frame)
  const { width: fullWidth, height: fullHeight } = page.getViewport({ scale: 1 })
  const height = (width * fullHeight) / fullWidth

  useEffect(() => {
    const element = frame.current
    if (!isNear || !element || width === 0) return
    const drawing = drawPage(page, element, width)
    return () => drawing.stop()
  }, [page, isNear, width])

  return <div ref={frame} className="m-pdf-page" style={{ width, height }} />
}

/** Draws the page and, unseen over it, its text, to be selected and read out. */
function drawPage(page: PDFPageProxy, frame: HTMLElement, width: number) {
  const scale = width / page.getViewport({ scale: 1 }).width
  const viewport = page.getViewport({ scale })
  const pixels = viewport.width * viewport.height
  const ratio = Math.min(window.devicePixelRatio, Math.sqrt(MAX_CANVAS_PIXELS / pixels))

  const canvas = document.createElement('canvas')
  canvas.width = Math.floor(viewport.width * ratio)
  canvas.height = Math.floor(viewport.height * ratio)
  const text = document.createElement('div')
  text.className = 'm-pdf-text'
  text.style.setProperty('--total-scale-factor', String(scale))

  const drawing = page.render({ canvas, viewport, transform: [ratio, 0, 0, ratio, 0, 0] })
  const letters = new TextLayer({
    textContentSource: page.streamTextContent(),
    container: text,
    viewport,
  })
  // What was drawn smaller or larger before stays until the new picture is there.
  drawing.promise.then(
    () => frame.replaceChildren(canvas, text),
    () => undefined,
  )
  letters.render().catch(() => undefined)
  return {
    stop() {
      drawing.cancel()
      letters.cancel()
    },
  }
}

/** Pages far away give their pictures back. */
function useIsNear(frame: React.RefObject<HTMLElement | null>): boolean {
  const [isNear, setIsNear] = useState(false)
  useEffect(() => {
    const element = frame.current
    if (!element) return
    const observer = new IntersectionObserver(
      (entries) => {
        const isClose = entries.at(-1)?.isIntersecting ?? false
        setIsNear(isClose)
        if (!isClose) element.replaceChildren()
      },
      { root: element.parentElement, rootMargin: '150% 0px' },
    )
    observer.observe(element)
    return () => observer.disconnect()
  }, [frame])
  return isNear
}
