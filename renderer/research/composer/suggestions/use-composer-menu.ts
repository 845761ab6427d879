import { nextTick, type Ref } from 'vue'
import type { ComposerProps } from '../contract'
import type { ReferenceEditor } from '../editor/editor-snapshot'
import type { SlashCommand } from '../slash-commands'
import type { MessageDraft } from '../use-message-draft'
import { matchingCommands } from './suggestion-items'
import { detectSuggestionTrigger } from './suggestion-trigger'
import { useSuggestions } from './use-suggestions'

type PickKey = 'Tab' | 'Enter'

/** The composer's suggestion menu: what picking an item does, and the keys that it takes while open. */
export function useComposerMenu(
  props: ComposerProps,
  editor: Readonly<Ref<ReferenceEditor | null>>,
  draft: MessageDraft,
) {
  const suggestions = useSuggestions({
    scopeKey: () => props.scopeKey,
    isBlocked: () => draft.isBlocked.value,
    commands: (query) => (props.editMode ? [] : matchingCommands(query, draft.isAvailable)),
  })

  /** Commands are offered only while the text is one slash word. Left there, it would begin the next message. */
  function pickCommand(field: ReferenceEditor, command: SlashCommand, key?: PickKey): void {
    const { length } = field.read().text
    if (key === 'Tab') return field.replace(0, length, command === '/compact' ? '/compact ' : command)
    field.replace(0, length, '')
    props.onCommand?.(command)
    field.focus()
  }

  /** The text reaches `value` with the next render. */
  async function sendOnceShown(text: string): Promise<void> {
    const { scopeKey } = props
    await nextTick()
    if (editor.value && props.scopeKey === scopeKey && props.value === text) draft.send()
  }

  function pick(index: number, key?: PickKey): void {
    const field = editor.value
    const { trigger, items, isOpen } = suggestions
    const item = items.at(index)
    if (!field || !trigger || !isOpen || !item || item.disabled) return
    if (detectSuggestionTrigger(field.read(), props.scopeKey)?.signature !== trigger.signature) return
    if (item.command) {
      pickCommand(field, item.command, key)
    } else if (item.reference) {
      const insertion = draft.insert([item.reference], trigger)
      if (!insertion) return
      if (key === 'Enter' && item.reference.kind === 'skill' && !props.editMode) void sendOnceShown(insertion.text)
    }
    suggestions.dismiss()
  }

  /** True when the menu has taken the key. */
  function onKey({ key, shiftKey }: KeyboardEvent): boolean {
    const { isOpen, items, trigger, searching, highlighted } = suggestions
    if (!isOpen) return false
    if (key === 'Escape') {
      suggestions.dismiss()
    } else if ((key === 'ArrowDown' || key === 'ArrowUp') && items.length > 0) {
      suggestions.move(key === 'ArrowDown' ? 1 : -1)
    } else if ((key === 'Enter' || key === 'Tab') && !shiftKey) {
      if (items.length > 0) pick(highlighted, key)
      // A slash word that matches nothing goes on to the send rules, which explain it.
      else if (key === 'Enter' && trigger?.leadingSlashToken && trigger.query !== '' && !searching) return false
    } else {
      return false
    }
    return true
  }

  return { suggestions, pick, onKey }
}
