/*
 * Picks a random example card and replaces it in turns, with an exiting and an entering phase
 * around each swap for the view to animate. The watcher restarts this when the enabled state,
 * scope or cards change, and its cleanup ends the earlier rotation first, so two never run at
 * once.
 */
import { shallowRef, watch } from 'vue'
import type { PromptCard } from '@/renderer/research/foundation/records/prompt-card'

export const STARTER_TRANSITION_MS = 160
/**
 * The first card rests 7840 ms and exits for 160, so the swap comes at 8000. Later ones enter for
 * 160, rest 7680 and exit for 160, again 8000.
 */
const STARTER_ROTATION_MS = 7840

export type StarterPhase = 'visible' | 'exiting' | 'entering'

export interface StarterOptions {
  enabled(): boolean
  scopeKey(): string
  cards(): readonly PromptCard[] | undefined
}

const anyOf = (cards: readonly PromptCard[]): PromptCard | undefined => cards[Math.floor(Math.random() * cards.length)]

/** Prefers another type, so that the examples show the agent's range. */
function nextCard(cards: readonly PromptCard[], current: PromptCard): PromptCard | undefined {
  const others = cards.filter(({ id }) => id !== current.id)
  return anyOf(others.filter(({ type }) => type !== current.type)) ?? anyOf(others)
}

/** The example prompt of an empty composer. It changes every eight seconds while the page is visible. */
export function useStarterSuggestion(options: StarterOptions) {
  const suggestion = shallowRef<PromptCard>()
  const phase = shallowRef<StarterPhase>('visible')

  /** Returns the function that stops the rotation. */
  function rotate(cards: readonly PromptCard[]): () => void {
    let timer: ReturnType<typeof setTimeout> | undefined
    const enter = (next: StarterPhase, lastingMs: number, then: () => void) => {
      phase.value = next
      clearTimeout(timer)
      // A hidden page gets no timer; `restart` runs when it is shown again and gives the card its
      // full rest.
      if (!document.hidden) timer = setTimeout(then, lastingMs)
    }
    const exit = () => enter('exiting', STARTER_TRANSITION_MS, swap)
    const rest = () => enter('visible', STARTER_ROTATION_MS - STARTER_TRANSITION_MS, exit)
    const restart = () => enter('visible', STARTER_ROTATION_MS, exit)
    function swap(): void {
      suggestion.value = nextCard(cards, suggestion.value!)
      enter('entering', STARTER_TRANSITION_MS, rest)
    }

    restart()
    document.addEventListener('visibilitychange', restart)
    return () => {
      clearTimeout(timer)
      document.removeEventListener('visibilitychange', restart)
    }
  }

  watch(
    [options.enabled, options.scopeKey, options.cards],
    ([enabled, scopeKey, given], [, scopeBefore, givenBefore], onCleanup) => {
      // Switching only `enabled` keeps the card that was shown.
      if (given !== givenBefore || scopeKey !== scopeBefore) suggestion.value = undefined
      phase.value = 'visible'
      if (!enabled) return
      const cards = (given ?? []).filter(({ prompt }) => prompt)
      suggestion.value ??= anyOf(cards)
      const shown = suggestion.value
      // Without a second card there is no rotation, which is why `swap` finds a successor.
      if (shown && nextCard(cards, shown)) onCleanup(rotate(cards))
    },
    { immediate: true },
  )

  return { suggestion, phase }
}
