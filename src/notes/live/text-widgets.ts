import { type EditorView, WidgetType } from '@codemirror/view'
import { type CalloutFold, calloutIcon } from '@/vault/text/callouts'
import { element } from './elements'
import { toggleCalloutFold } from './live-state'
import { typeset } from './typeset'
import { opensWikilink } from './widget-events'

export class CalloutTitleWidget extends WidgetType {
  constructor(
    private readonly type: string,
    private readonly title: string,
    private readonly fold: CalloutFold,
    private readonly collapsed: boolean,
  ) {
    super()
  }

  override eq({ type, title, fold, collapsed }: CalloutTitleWidget): boolean {
    return (
      type === this.type &&
      title === this.title &&
      fold === this.fold &&
      collapsed === this.collapsed
    )
  }

  override toDOM(view: EditorView): HTMLElement {
    const row = element(this.fold ? 'button' : 'span', `cm-callout-title cm-callout-${this.type}`)
    const icon = element('span', 'cm-callout-icon', calloutIcon(this.type))
    icon.ariaHidden = 'true'
    row.append(icon, element('span', 'cm-callout-title-text', this.title))
    if (!this.fold) return row

    row.classList.add('is-foldable')
    row.classList.toggle('is-collapsed', this.collapsed)
    row.ariaExpanded = String(!this.collapsed)
    row.append(element('span', 'cm-callout-fold', this.collapsed ? '›' : '⌄'))
    row.addEventListener('mousedown', (event) => event.preventDefault())
    row.addEventListener('click', (event) => {
      event.preventDefault()
      const from = view.state.doc.lineAt(view.posAtDOM(row)).from
      view.dispatch({ effects: toggleCalloutFold.of({ from, collapsed: !this.collapsed }) })
    })
    return row
  }

  /** The title of a callout that can't be folded is a place for the cursor. */
  override ignoreEvent(): boolean {
    return this.fold !== ''
  }
}

export class MathWidget extends WidgetType {
  constructor(
    private readonly tex: string,
    private readonly isDisplayed: boolean,
  ) {
    super()
  }

  override eq({ tex, isDisplayed }: MathWidget): boolean {
    return tex === this.tex && isDisplayed === this.isDisplayed
  }

  override toDOM(view: EditorView): HTMLElement {
    const formula = element(
      this.isDisplayed ? 'div' : 'span',
      this.isDisplayed ? 'cm-math-display' : 'cm-math-inline',
    )
    typeset(this.tex, this.isDisplayed, formula, () => view.requestMeasure())
    return formula
  }

  override ignoreEvent(): boolean {
    return false
  }
}

export class WikilinkWidget extends WidgetType {
  constructor(
    private readonly text: string,
    private readonly target: string,
    private readonly isUnresolved: boolean,
  ) {
    super()
  }

  override eq({ text, target, isUnresolved }: WikilinkWidget): boolean {
    return text === this.text && target === this.target && isUnresolved === this.isUnresolved
  }

  override toDOM(view: EditorView): HTMLElement {
    const link = element('span', 'cm-wikilink-rendered', this.text)
    link.dataset.wikilinkTarget = this.target
    link.role = 'link'
    if (this.isUnresolved) {
      link.classList.add('is-unresolved')
      link.title = view.state.phrase('Note not found')
    }
    opensWikilink(link, view, this.target)
    return link
  }

  /** Its own presses open the note. */
  override ignoreEvent(): boolean {
    return true
  }
}
