/*
 * Keeps the state behind a searchable time zone list: whether it is open, the typed query, the
 * filtered matches and the index of the highlighted one. Typing and the arrow keys open the list,
 * and a choice closes it before onChoose is told. The highlight is an index into matches, so it
 * goes back to the first entry whenever the query changes.
 */
import { computed, nextTick, ref, watch } from 'vue'
import { useI18n } from '@/renderer/research/foundation/i18n'
import { timeZoneOptions } from './time-zones'

export const ZONE_LIST_ID = 'schedule-timezone-options'
export const zoneOptionId = (index: number): string => `${ZONE_LIST_ID}-${index}`

/** The query, matches and keyboard of the zone chooser. */
export function useZoneSearch(chosen: () => string, onChoose: (zone: string) => void) {
  const { t, locale } = useI18n()
  const isOpen = ref(false)
  const query = ref('')
  const highlighted = ref(0)

  // Hundreds of date formatters: read this only while the list is open.
  const options = computed(() => timeZoneOptions(chosen(), locale.value, t))
  const matches = computed(() => {
    if (!isOpen.value) return []
    const wanted = query.value.trim().toLocaleLowerCase(locale.value)
    return options.value.filter(({ searchText }) => searchText.includes(wanted))
  })

  async function highlight(index: number): Promise<void> {
    highlighted.value = index
    // The option may not be rendered yet, so its element is looked up once Vue has updated the
    // page.
    await nextTick()
    document.getElementById(zoneOptionId(index))?.scrollIntoView({ block: 'nearest' })
  }
  watch(query, () => highlight(0))

  function search(text: string): void {
    query.value = text
    isOpen.value = true
  }

  function close(): void {
    isOpen.value = false
    query.value = ''
    highlighted.value = 0
  }

  function choose(zone: string): void {
    close()
    onChoose(zone)
  }

  function move(by: number): void {
    isOpen.value = true
    const count = matches.value.length
    // Adding count keeps the index from going negative: with 3 matches, up from 0 gives (0 - 1 +
    // 3) % 3 = 2, the last one.
    if (count > 0) void highlight((highlighted.value + by + count) % count)
  }

  function chooseHighlighted(): void {
    // A closed list has no matches, so Enter then chooses nothing.
    const option = matches.value.at(highlighted.value)
    if (option) choose(option.id)
  }

  const keyActions = new Map([
    ['ArrowDown', () => move(1)],
    ['ArrowUp', () => move(-1)],
    ['Enter', chooseHighlighted],
    ['Escape', close],
  ])

  function onKeyDown(event: KeyboardEvent): void {
    const action = keyActions.get(event.key)
    if (!action) return
    // These keys neither submit the form nor close its dialog.
    event.stopPropagation()
    // While an input method is composing, these keys belong to it and keep their default.
    if (event.isComposing) return
    event.preventDefault()
    action()
  }

  return { isOpen, query, highlighted, matches, search, close, choose, onKeyDown }
}
