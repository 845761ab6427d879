import { onScopeDispose, type Ref } from 'vue'

type Id = string | number | symbol

/** Several records may be changing at once: a message names its own, unless that is the selected one on the screen. */
export function useSubject(selectedId: Readonly<Ref<Id | null | undefined>>) {
  let isLeft = false
  onScopeDispose(() => (isLeft = true))
  return (id: Id, name: string | undefined): string | undefined =>
    !isLeft && String(id) === String(selectedId.value) ? undefined : name
}
