import type { EditorView } from '@codemirror/view'
import { element } from '../elements'
import { imageResolverFacet } from '../live-state'
import type { DrawnPicture } from './image-markdown'

/**
 * A picture of the note with its markdown as a label, which the style shows while the picture is
 * chosen. It stands in the text and in table cells alike.
 */
export function imageWrapper({ markdown, src, alt, width }: DrawnPicture): HTMLElement {
  const wrapper = element('span', 'cm-table-image-wrapper')
  wrapper.contentEditable = 'false'
  wrapper.dataset.src = src
  wrapper.dataset.alt = alt
  if (width) wrapper.dataset.width = String(width)
  wrapper.append(element('span', 'cm-table-image-md', markdown))
  return wrapper
}

/** Loads what the wrapper names. Without anybody who could find it, nothing is shown. */
export function loadImage(wrapper: HTMLElement, view: EditorView): void {
  const resolver = view.state.facet(imageResolverFacet)
  const { src = '', alt = '', width } = wrapper.dataset
  if (!resolver || !src) return
  const show = (content: HTMLElement) => {
    wrapper.querySelector(':scope > :not(.cm-table-image-md)')?.remove()
    wrapper.append(content)
    view.requestMeasure()
  }
  const showMissing = () =>
    show(
      element(
        'span',
        'cm-image-missing',
        `\u26a0\ufe0f ${view.state.phrase('Image not found: ')}${src}`,
      ),
    )

  show(element('span', 'cm-image-loading', `\u{1f5bc}\ufe0f ${alt || src}`))
  resolver(src).then((url) => {
    if (!url) return showMissing()
    const image = new Image()
    image.className = 'cm-image-inline'
    image.alt = alt
    // Not the width itself: a tall picture would lose its shape where its height ends.
    if (width) image.style.maxWidth = `min(100%, ${width}px)`
    image.onload = () => view.requestMeasure()
    image.onerror = showMissing
    image.src = url
    show(image)
  }, showMissing)
}

/** The file may hold another picture now; until that is found, what is shown stays. */
export function renewImage(wrapper: HTMLElement, view: EditorView): void {
  const image = wrapper.querySelector('img')
  const resolver = view.state.facet(imageResolverFacet)
  resolver?.(wrapper.dataset.src ?? '').then(
    (url) => {
      if (image && url && image.getAttribute('src') !== url) image.src = url
    },
    () => {},
  )
}

export const isImageMissing = (wrapper: HTMLElement) =>
  wrapper.querySelector('.cm-image-missing') !== null
