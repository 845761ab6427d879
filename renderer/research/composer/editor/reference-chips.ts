/*
 * Finds the inline references in the document text and replaces each with a widget whose DOM is an
 * empty span. One state field holds the decoration set and supplies it twice, for drawing and as
 * atomic ranges. A widget enters its span in the caller's map when it is drawn and removes it when
 * it is destroyed, so the map tells the owner which elements to fill.
 */
import { StateField, type EditorState, type Extension } from '@codemirror/state'
import { Decoration, EditorView, WidgetType, type DecorationSet } from '@codemirror/view'
import {
  serializeInlineReference,
  type InlineReference,
} from '@/renderer/research/conversation-engine/references/inline-reference'
import { parseInlineReferences } from '@/renderer/research/conversation-engine/references/message-references'

interface DrawnChip {
  key: number
  reference: InlineReference
  disabled: boolean
}

/** The widget elements on screen. The editor component teleports a chip into each, so chips share its app context. */
export type ChipHosts = Map<HTMLElement, DrawnChip>

/**
 * Shared by all editors in this module, so keys stay distinct even across separate host maps.
 */
let lastKey = 0

export const isSameReference = (a: InlineReference, b: InlineReference): boolean =>
  serializeInlineReference(a) === serializeInlineReference(b)

class ChipWidget extends WidgetType {
  constructor(
    private readonly reference: InlineReference,
    private readonly disabled: boolean,
    private readonly hosts: ChipHosts,
  ) {
    super()
  }

  /**
   * When this holds, CodeMirror keeps the existing element, so typing elsewhere in the text leaves
   * a chip's host and key in place.
   */
  override eq(other: ChipWidget): boolean {
    return this.disabled === other.disabled && isSameReference(this.reference, other.reference)
  }

  toDOM(): HTMLElement {
    const host = document.createElement('span')
    host.className = 'cm-inline-reference-widget'
    this.hosts.set(host, { key: ++lastKey, reference: this.reference, disabled: this.disabled })
    return host
  }

  override destroy(host: HTMLElement): void {
    this.hosts.delete(host)
  }
}

/** Draws each reference link as a chip that the caret and deletions treat as one character. */
export function referenceChips(hosts: ChipHosts): Extension {
  const draw = (state: EditorState) =>
    Decoration.set(
      parseInlineReferences(state.doc.toString()).map(({ from, to, reference }) =>
        Decoration.replace({ widget: new ChipWidget(reference, state.readOnly, hosts) }).range(from, to),
      ),
    )
  return StateField.define<DecorationSet>({
    create: draw,
    // Caret moves keep the same set. Chips pick up a new read-only state only through a
    // reconfiguration or an edit.
    update: (chips, { docChanged, reconfigured, state }) => (docChanged || reconfigured ? draw(state) : chips),
    provide: (field) => [
      EditorView.decorations.from(field),
      EditorView.atomicRanges.of((view) => view.state.field(field)),
    ],
  })
}
