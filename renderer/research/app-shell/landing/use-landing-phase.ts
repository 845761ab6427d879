import { useResizeObserver } from '@vueuse/core'
import { computed, shallowRef, watch, type Ref } from 'vue'
import { glideComposer } from './composer-glide'

export type LandingPhase = 'conversation' | 'landing' | 'leaving'

export interface LandingPhaseOptions {
  scopeKey(): string
  draftKey(): string
  /** A new conversation is on screen. */
  active(): boolean
  /** Unsent messages exist, whose recovery panel needs the conversation's layout. */
  hasSnapshots(): boolean
  /** Changes when something beside the page takes room from it. */
  layoutKey?(): string
}

type ElementSlot = Readonly<Ref<HTMLElement | null>>

/** Tells the landing how much room to keep between its greeting and its cards. */
export function useLandingComposerHeight(main: ElementSlot, composer: ElementSlot): void {
  function publish(): void {
    if (!composer.value) return
    main.value?.style.setProperty('--landing-composer-height', `${composer.value.offsetHeight}px`)
  }
  watch([main, composer], publish, { flush: 'post' })
  useResizeObserver(composer, publish)
}

/** Decides when a new conversation shows the landing: at most once for each composer and draft. */
export function useLandingPhase(options: LandingPhaseOptions) {
  const main = shallowRef<HTMLElement | null>(null)
  const composer = shallowRef<HTMLElement | null>(null)
  const phase = shallowRef<LandingPhase>('conversation')
  const landingDraftKey = shallowRef(options.draftKey())
  let wasShown = false
  let landingPlace: DOMRect | undefined

  watch(
    [options.scopeKey, options.draftKey, options.active],
    ([scopeKey, draftKey, active], [scopeBefore, draftBefore]) => {
      if (scopeKey !== scopeBefore || draftKey !== draftBefore) {
        wasShown = false
        phase.value = 'conversation'
        landingDraftKey.value = draftKey
      }
      if (active && !wasShown) {
        wasShown = true
        phase.value = options.hasSnapshots() ? 'conversation' : 'landing'
      } else if (!active && phase.value === 'landing') {
        phase.value = 'conversation'
      }
    },
    { immediate: true },
  )

  useLandingComposerHeight(
    main,
    computed(() => (phase.value === 'landing' ? composer.value : null)),
  )

  function begin(): void {
    if (phase.value !== 'landing' || !composer.value) return
    landingPlace = composer.value.getBoundingClientRect()
    phase.value = 'leaving'
  }

  function finish(): void {
    if (phase.value === 'leaving') phase.value = 'conversation'
  }

  watch(() => options.layoutKey?.(), finish)
  watch(
    phase,
    (current, _, onCleanup) => {
      if (current !== 'leaving') return
      if (!main.value || !composer.value || !landingPlace) return finish()
      onCleanup(glideComposer({ main: main.value, composer: composer.value, from: landingPlace, onFinish: finish }))
    },
    { flush: 'post' },
  )

  return { main, composer, phase, landingDraftKey, begin, showLanding: computed(() => phase.value !== 'conversation') }
}
