import { computed, ref } from 'vue'

/** A loading flag that stays set until every overlapping task has ended. */
export function useBusy() {
  const running = ref(0)

  async function whileBusy<Result>(task: () => Promise<Result>): Promise<Result> {
    running.value++
    try {
      return await task()
    } finally {
      running.value--
    }
  }

  return [computed(() => running.value > 0), whileBusy] as const
}
