import { ref, watch, watchPostEffect, type Ref } from 'vue'

/** Validation state of one field. Emptying the field clears its error until the next validation. */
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
 * Whether the form can be submitted. Fields are validated in order while the user types: each once it is non-empty and
 * the earlier ones are valid. Runs after rendering, when the fields hold the typed values.
 */
export function useFormCheck(fields: () => CheckedField[]): Readonly<Ref<boolean>> {
  const passes = ref(false)
  watchPostEffect(() => {
    passes.value = fields().every(([value, check]) => value !== '' && check?.())
  })
  return passes
}
