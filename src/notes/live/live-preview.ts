import { type EditorState, type Extension, type Range, StateField } from '@codemirror/state'
import {
  Decoration,
  type DecorationSet,
  EditorView,
  ViewPlugin,
  type ViewUpdate,
} from '@codemirror/view'
import type { WikilinkOpenHandler } from '@/vault/text/wikilinks'
import { imagePreviewInteractions } from './images/image-keys'
import { ImagePreviewWidget } from './images/image-widget'
import { buildLivePreviewDecorations } from './line-decorations'
import {
  calloutCollapsed,
  calloutFoldField,
  editorFocusField,
  type ImageResolver,
  imageResolverFacet,
  type LinkedNotes,
  linkedNotesFacet,
  selectionTouches,
  wikilinkClickFacet,
} from './live-state'
import { livePreviewBaseTheme } from './live-theme'
import { blocksWithin, noteBlocksField } from './note-blocks'
import { MathWidget } from './text-widgets'

/** A mistake here must not keep anybody from writing. */
function safeBuildDecorations(build: () => DecorationSet): DecorationSet {
  try {
    return build()
  } catch (error) {
    console.error('[VaultEditor] Decoration build failed, showing raw text:', error)
    return Decoration.none
  }
}

/** Only lines in sight are drawn, so that a key costs the same in a long note. */
const livePreviewLines = ViewPlugin.fromClass(
  class {
    decorations: DecorationSet
    images: DecorationSet

    constructor(view: EditorView) {
      this.decorations = buildVisible(view)
      this.images = imagesWithin(this.decorations)
    }

    update({ view, docChanged, selectionSet, viewportChanged, startState, state }: ViewUpdate) {
      const isStale =
        docChanged ||
        selectionSet ||
        viewportChanged ||
        DRAWN_FROM.some((value) => value(startState) !== value(state))
      if (!isStale) return
      this.decorations = buildVisible(view)
      this.images = imagesWithin(this.decorations)
    }
  },
  {
    decorations: ({ decorations }) => decorations,
    // Else the cursor would step through markdown that nobody sees.
    provide: (plugin) =>
      EditorView.atomicRanges.of((view) => view.plugin(plugin)?.images ?? Decoration.none),
  },
)

const imagesWithin = (decorations: DecorationSet) =>
  decorations.update({
    filter: (_from, _to, value) => value.spec.widget instanceof ImagePreviewWidget,
  })

const DRAWN_FROM: ((state: EditorState) => unknown)[] = [
  (state) => state.field(editorFocusField),
  (state) => state.field(calloutFoldField, false),
  (state) => state.facet(linkedNotesFacet),
  (state) => state.facet(imageResolverFacet),
]

const buildVisible = ({ state, viewport }: EditorView) =>
  safeBuildDecorations(() =>
    buildLivePreviewDecorations(state, state.field(editorFocusField), viewport),
  )

/** What takes the place of whole lines has to be known before the editor measures them. */
const livePreviewBlocks = StateField.define<DecorationSet>({
  create: (state) => safeBuildDecorations(() => buildBlocks(state)),
  update(decorations, { docChanged, selection, startState, state }) {
    const isStale =
      docChanged ||
      selection ||
      startState.field(editorFocusField) !== state.field(editorFocusField) ||
      startState.field(calloutFoldField, false) !== state.field(calloutFoldField)
    return isStale ? safeBuildDecorations(() => buildBlocks(state)) : decorations
  },
  provide: (field) => EditorView.decorations.from(field),
})

function buildBlocks(state: EditorState): DecorationSet {
  const hasFocus = state.field(editorFocusField)
  const decorations: Range<Decoration>[] = []
  for (const block of blocksWithin(state.field(noteBlocksField), 0, state.doc.length)) {
    const { kind, from, to } = block
    if (kind === 'code' || selectionTouches(state, from, to, hasFocus)) continue
    if (kind === 'formula') {
      const widget = new MathWidget(block.tex, true)
      decorations.push(Decoration.replace({ widget, block: true }).range(from, to))
    } else if (calloutCollapsed(state, from, block.header.fold)) {
      const bodyStart = state.doc.lineAt(from).to + 1
      if (bodyStart <= to)
        decorations.push(Decoration.replace({ block: true }).range(bodyStart, to))
    }
  }
  return Decoration.set(decorations, true)
}

export const livePreviewExtensions = (
  openWikilink: WikilinkOpenHandler,
  imageResolver: ImageResolver | undefined,
  linkedNotes: LinkedNotes,
): Extension => [
  wikilinkClickFacet.of(openWikilink),
  linkedNotesFacet.of(linkedNotes),
  calloutFoldField,
  noteBlocksField,
  livePreviewBlocks,
  livePreviewLines,
  livePreviewBaseTheme,
  imagePreviewInteractions,
  imageResolver ? imageResolverFacet.of(imageResolver) : [],
]
