import { ref, watch, watchPostEffect, type Ref } from 'vue'

/** A field's own check and the sentence it left. An emptied field is not blamed before the next check. */
export function useFieldCheck(value: Ref<string>, findProblem: () => string) {
  const problem = ref('')
  watch(value, (text) => {
    if (!text) problem.value = ''
  })

  function check(): boolean {
    const found = findProblem()
    problem.value = found
    return !found
  }

  return { problem, check }
}

type CheckedField = [value: string, check?: () => boolean]

/**
 * Whether the form may be sent. Fields are checked in order while the user types: each one once it holds something and
 * the ones before it have passed. Runs after rendering, when the fields hold what was typed.
 */
export function useFormCheck(fields: () => CheckedField[]): Readonly<Ref<boolean>> {
  const passes = ref(false)
  watchPostEffect(() => {
    passes.value = fields().every(([value, check]) => value !== '' && check?.())
  })
  return passes
}
