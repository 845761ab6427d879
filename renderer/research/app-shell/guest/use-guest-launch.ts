import { computed, shallowRef } from 'vue'
import { readPromptLaunch } from '../navigation/research-paths'

/** A prompt that a guest's route carries. It is taken off the route once the guest has answered the sign-up offer. */
export function useGuestLaunch(fullPath: () => string, replaceRoute: (path: string) => unknown) {
  const isDismissed = shallowRef(false)
  return computed(() => {
    const launch = isDismissed.value ? null : readPromptLaunch(fullPath())
    if (!launch) return undefined
    const dropPrompt = () => void replaceRoute(launch.path)
    return {
      onAuthNavigate: dropPrompt,
      onDismiss(): void {
        isDismissed.value = true
        dropPrompt()
      },
    }
  })
}
