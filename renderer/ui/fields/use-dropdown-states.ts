import { reactive } from 'vue'

/** The open flags of a dialog's dropdowns: at most one is open, and an outside click closes it. */
export function useDropdownStates<Key extends string>(keys: readonly Key[]) {
  const dropdownStates = reactive(Object.fromEntries(keys.map((key) => [key, false]))) as Record<Key, boolean>

  function closeAll() {
    for (const key of keys) dropdownStates[key] = false
  }

  function setDropdownState(key: Key, open: boolean) {
    closeAll()
    dropdownStates[key] = open
  }

  function closeFromOutside(event: Event) {
    if (!(event.target as Element).closest?.('[data-dropdown="open"]')) closeAll()
  }

  return {
    dropdownStates,
    setDropdownState,
    setupGlobalDropdownListeners: () => document.addEventListener('pointerdown', closeFromOutside, true),
    cleanupGlobalDropdownListeners: () => document.removeEventListener('pointerdown', closeFromOutside, true),
  }
}
