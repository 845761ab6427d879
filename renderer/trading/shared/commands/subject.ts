import { onScopeDispose, type Ref } from 'vue'

type Id = string | number | symbol

/** The record that a command changes. Several may be changing at once: a message names its own, unless that is shown. */
export interface Subject {
  name?: string
  isShown: () => boolean
}

export const withName = (subject: Pick<Subject, 'name'> | undefined, text: string): string =>
  subject?.name ? `${subject.name}：${text}` : text

export const withSubject = (subject: Subject | undefined, text: string): string =>
  subject?.isShown() ? text : withName(subject, text)

/** The records of a page that shows the selected one. */
export function useSubject(selectedId: Readonly<Ref<Id | null | undefined>>) {
  let isLeft = false
  onScopeDispose(() => (isLeft = true))
  return (id: Id, name?: string): Subject => ({
    name,
    isShown: () => !isLeft && String(id) === String(selectedId.value),
  })
}
