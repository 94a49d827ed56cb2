import { type EditorView, WidgetType } from '@codemirror/view'
import { belongsToInputMethod } from '@/foundation/layout/input-method'
import { makeEditable } from '../elements'
import type { ImageResolver } from '../live-state'
import { announceContextMenu } from '../widget-events'
import { imageWrapper, isImageMissing, loadImage, renewImage } from './drawn-image'
import { type DrawnPicture, imageMarkdownAt } from './image-markdown'

/**
 * Takes the place of a picture's markdown. Were that text only hidden, a browser would delete it
 * together with a letter beside it.
 */
export class ImagePreviewWidget extends WidgetType {
  constructor(
    private readonly picture: DrawnPicture,
    private readonly resolver: ImageResolver | undefined,
    private readonly isSelected: boolean,
  ) {
    super()
  }

  override eq({ picture, resolver, isSelected }: ImagePreviewWidget): boolean {
    return (
      picture.markdown === this.picture.markdown &&
      resolver === this.resolver &&
      isSelected === this.isSelected
    )
  }

  override toDOM(view: EditorView): HTMLElement {
    const { src } = this.picture
    const wrapper = imageWrapper(this.picture)
    wrapper.classList.add('cm-image-preview')
    wrapper.classList.toggle('cm-image-selected', this.isSelected)
    const label = wrapper.querySelector<HTMLElement>('.cm-table-image-md')
    if (label) {
      const goOn = () => goOnBehind(view, wrapper)
      editOnPress(label, goOn, (edited) => replaceMarkdown(view, wrapper, edited))
    }

    wrapper.addEventListener('mousedown', (event) => {
      if (event.target === label) return
      if (event.button !== 2) event.preventDefault()
      select(view, wrapper)
    })
    wrapper.addEventListener('contextmenu', (event) => {
      select(view, wrapper)
      const { from, to } = markdownOf(view, wrapper) ?? {}
      announceContextMenu('vault-image-contextmenu', event, { src, from, to })
    })
    loadImage(wrapper, view)
    return wrapper
  }

  /** What was missing may have been found meanwhile, and what is shown may have changed. */
  override updateDOM(wrapper: HTMLElement, view: EditorView, from: ImagePreviewWidget): boolean {
    if (from.picture.markdown !== this.picture.markdown) return false
    wrapper.classList.toggle('cm-image-selected', this.isSelected)
    if (from.resolver !== this.resolver) {
      if (isImageMissing(wrapper)) loadImage(wrapper, view)
      else renewImage(wrapper, view)
    }
    return true
  }

  override ignoreEvent(): boolean {
    return true
  }
}

/** Looks a little behind the picture's beginning, where another one may end. */
const markdownOf = (view: EditorView, wrapper: HTMLElement) =>
  imageMarkdownAt(view.state, view.posAtDOM(wrapper) + 1)

function select(view: EditorView, wrapper: HTMLElement): void {
  const image = markdownOf(view, wrapper)
  if (!image) return
  view.focus()
  view.dispatch({ selection: { anchor: image.from, head: image.to } })
}

function goOnBehind(view: EditorView, wrapper: HTMLElement): void {
  const image = markdownOf(view, wrapper)
  if (image) view.dispatch({ selection: { anchor: image.to } })
  view.focus()
}

function replaceMarkdown(view: EditorView, wrapper: HTMLElement, markdown: string): void {
  const image = markdownOf(view, wrapper)
  if (!image || view.state.sliceDoc(image.from, image.to) === markdown) return
  view.dispatch({ changes: { from: image.from, to: image.to, insert: markdown } })
}

/** A press makes the label a text field until it is left. */
function editOnPress(
  label: HTMLElement,
  onEnter: () => void,
  onEdited: (text: string) => void,
): void {
  label.addEventListener('mousedown', () => makeEditable(label))
  label.addEventListener('click', () => {
    // A tap on what is selected leaves the selection, and the focus with it.
    if (document.activeElement === label) return
    label.focus()
    document.getSelection()?.selectAllChildren(label)
    document.getSelection()?.collapseToEnd()
  })
  label.addEventListener('keydown', (event) => {
    event.stopPropagation()
    if (event.key !== 'Enter' || belongsToInputMethod(event)) return
    event.preventDefault()
    onEnter()
  })
  label.addEventListener('blur', () => {
    // The editor may just be taking the picture away, or give the caret back.
    setTimeout(() => {
      if (document.activeElement === label) return
      label.contentEditable = 'false'
      // Browsers may leave a line break behind the last letter.
      if (label.isConnected) onEdited(label.textContent?.trim() ?? '')
    })
  })
}
