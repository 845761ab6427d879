import { onScopeDispose, type Ref } from 'vue'
import type { ListItem } from './list/list-menu'

/** Several items may be changing at once: a message names its own, unless that is the selected one on the screen. */
export function useSubject(items: Readonly<Ref<ListItem[]>>, selectedId: Readonly<Ref<ListItem['id'] | null>>) {
  let isLeft = false
  onScopeDispose(() => (isLeft = true))

  return (id: ListItem['id'] | symbol): string | undefined =>
    !isLeft && String(id) === String(selectedId.value)
      ? undefined
      : items.value.find((item) => String(item.id) === String(id))?.name
}
