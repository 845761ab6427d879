/*
 * Keeps the displayed metric and view behind the requested ones long enough for the old content to
 * animate out. A switch runs the exit phase, swaps the displayed value, then runs the enter phase
 * before going idle. Both phases share one timer, so whatever starts a new step must clear it
 * first.
 */
import { useMediaQuery } from '@vueuse/core'
import { onScopeDispose, shallowRef, watch } from 'vue'
import { signInIdentityKey } from '@/renderer/research/foundation/sign-in-identity'
import type { ActivityMetric } from '../activity-records'
import type { HeatmapView } from './heatmap-grid'

const EXIT_MS = 70
const ENTER_MS = 430

export interface ActivityDisplay {
  metric: ActivityMetric
  view: HeatmapView
}

export type DisplayPhase = 'idle' | 'exit' | 'enter'

/** What the heatmap shows. It follows the target through a short exit and enter animation. */
export function useActivityDisplay(target: () => ActivityDisplay, activity: () => unknown) {
  const isMotionReduced = useMediaQuery('(prefers-reduced-motion: reduce)')
  const displayed = shallowRef(target())
  const phase = shallowRef<DisplayPhase>('idle')
  let identity = signInIdentityKey()
  let timer: ReturnType<typeof setTimeout> | undefined

  function jump(): void {
    clearTimeout(timer)
    displayed.value = target()
    phase.value = 'idle'
  }

  function switchActivityDisplay(): void {
    // The preference is watched too, so turning on reduced motion in the middle of an animation
    // lands on the target at once.
    if (isMotionReduced.value) return jump()
    const { metric, view } = target()
    const isShown = metric === displayed.value.metric && view === displayed.value.view
    // A running exit takes the newest target when it ends.
    if (phase.value === 'exit') return isShown ? jump() : undefined
    if (isShown) return

    // During the enter phase a return to idle is still pending; left running, it could end the new
    // exit early.
    clearTimeout(timer)
    phase.value = 'exit'
    const identityBefore = signInIdentityKey()
    timer = setTimeout(() => {
      jump()
      // If the sign-in changed during the exit, the new content stays without an enter animation.
      if (signInIdentityKey() !== identityBefore) return
      phase.value = 'enter'
      timer = setTimeout(() => (phase.value = 'idle'), ENTER_MS)
    }, EXIT_MS)
  }

  watch([() => target().metric, () => target().view, isMotionReduced], switchActivityDisplay)
  watch(activity, () => {
    if (signInIdentityKey() === identity) return
    identity = signInIdentityKey()
    jump()
  })
  onScopeDispose(() => clearTimeout(timer))

  return { displayed, phase }
}
