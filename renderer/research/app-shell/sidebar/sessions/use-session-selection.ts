/*
 * Tracks which conversations are ticked and moves the focus when selection mode starts or ends.
 */
import { computed, nextTick, shallowRef, type Ref } from 'vue'
import type { SessionGroup } from './session-groups'

/** Conversations selected for deletion; null outside selection mode. */
export function useSessionSelection(groups: Readonly<Ref<SessionGroup[]>>, list: Readonly<Ref<HTMLElement | null>>) {
  const selection = shallowRef<ReadonlySet<string> | null>(null)
  // Follows the order of the groups and drops ids that are no longer listed, though `selection`
  // may still hold them.
  const selected = computed(() =>
    groups.value.flatMap(({ sessions }) => sessions).filter(({ id }) => selection.value?.has(id)),
  )
  /** The group whose heading started the selection. */
  const groupKey = computed(
    () => (groups.value.find(({ key }) => key !== 'pinned' && key !== 'unknown') ?? groups.value[0])?.key,
  )

  async function change(next: ReadonlySet<string> | null, focused: string): Promise<void> {
    selection.value = next
    // The element to focus may exist only after the new mode has been rendered.
    await nextTick()
    list.value?.querySelector<HTMLElement>(focused)?.focus()
  }

  function toggle(id: string): void {
    // A copy is needed because a `shallowRef` reacts to a new set, not to changes inside it.
    const next = new Set(selection.value)
    if (!next.delete(id)) next.add(id)
    selection.value = next
  }

  return {
    selection,
    selected,
    groupKey,
    start: () => change(new Set(), '.session-row input'),
    end: () => change(null, '.select-several'),
    /** Leaves the focus where it is. */
    leave(): void {
      selection.value = null
    },
    toggle,
  }
}
