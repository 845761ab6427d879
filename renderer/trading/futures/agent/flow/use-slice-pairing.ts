/*
 * Keeps the hover, selection and expansion state of the cards by key, since the card objects
 * themselves are rebuilt. Hovering needs only a pair id, while selecting needs a partner on the
 * other side. An empty key means that nothing is hovered or selected.
 */
import { computed, reactive, ref, type Ref } from 'vue'
import type { ExecutionBoxItem, FlowSliceItem } from './flow-items'

export function toggleIn<Key>(set: Set<Key>, key: Key): void {
  // `delete` tells whether the key was there, so one call both tests and removes it.
  if (!set.delete(key)) set.add(key)
}

/** Which pair of cards is hovered or selected, and which cards of the conversation and which boxes are expanded. */
export function useSlicePairing(
  linkedPairGroupKeySet: Readonly<Ref<Set<string>>>,
  executionBoxes: Readonly<Ref<ExecutionBoxItem[]>>,
) {
  const activePairGroupKey = ref('')
  const selectedPairGroupKey = ref('')
  const expandedSlices = reactive(new Set<string>())
  // Holds the closed boxes, so a new turn's box starts open; collapsible cards start closed.
  const collapsedBoxes = reactive(new Set<number>())

  const canUsePairInteraction = (card: FlowSliceItem) => linkedPairGroupKeySet.value.has(card.pairGroupKey)
  const canUsePairHover = (card: FlowSliceItem) => card.pairGroupKey !== ''

  function selectPairGroup(key: string) {
    selectedPairGroupKey.value = key
    activePairGroupKey.value = key
  }

  const clearSelectedPairGroup = () => selectPairGroup('')

  return {
    activePairGroupKey,
    selectedPairGroupKey,
    showExecutionDetailsPanel: computed(() => executionBoxes.value.length > 0),
    canUsePairInteraction,
    clearSelectedPairGroup,
    // Without the first check, cards that have no pair would match the empty key and look active.
    // A selected pair is not active as well.
    isSliceActive: (card: FlowSliceItem) =>
      canUsePairHover(card) &&
      card.pairGroupKey === activePairGroupKey.value &&
      card.pairGroupKey !== selectedPairGroupKey.value,
    isSliceSelected: (card: FlowSliceItem) =>
      canUsePairInteraction(card) && card.pairGroupKey === selectedPairGroupKey.value,
    isSliceExpanded: (card: FlowSliceItem) => !card.collapsible || expandedSlices.has(card.key),
    isExecutionBoxExpanded: (turn: number) => !collapsedBoxes.has(turn),
    toggleExecutionBox: (turn: number) => toggleIn(collapsedBoxes, turn),
    expandExecutionBox: (turn: number) => void collapsedBoxes.delete(turn),
    // Collapsing a card selects its pair just as expanding does.
    toggleSliceExpanded(card: FlowSliceItem) {
      toggleIn(expandedSlices, card.key)
      activePairGroupKey.value = card.pairGroupKey
      selectedPairGroupKey.value = canUsePairInteraction(card) ? card.pairGroupKey : ''
    },
    handleSliceMouseEnter(card: FlowSliceItem) {
      if (canUsePairHover(card)) activePairGroupKey.value = card.pairGroupKey
    },
    handleSliceMouseLeave(card: FlowSliceItem) {
      // Another pair may have become active in the meantime, and its highlight must stay.
      if (activePairGroupKey.value === card.pairGroupKey) activePairGroupKey.value = ''
    },
    /** Selects the card's pair. A card without a partner clears the selection and gives false. */
    selectPairOf(card: FlowSliceItem): boolean {
      const isLinked = canUsePairInteraction(card)
      selectPairGroup(isLinked ? card.pairGroupKey : '')
      return isLinked
    },
    // Pressing inside any card with a pair id keeps the selection, even if that card has no
    // partner.
    handleDocumentPointerDown({ target }: PointerEvent) {
      const card = target instanceof Element ? target.closest<HTMLElement>('[data-pair-group-key]') : null
      if (!card?.dataset.pairGroupKey) clearSelectedPairGroup()
    },
  }
}
