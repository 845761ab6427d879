import { computed, onScopeDispose, shallowRef, watch } from 'vue'
import { createGrowingDocument } from './growing-document'
import { answerParser } from './parser'

/** Up to this length, an open part is redrawn with every addition. */
const SHORT_CHARACTERS = 1000
const CHARACTERS_PER_PAUSE_MS = 40
const LONGEST_PAUSE_MS = 2000

/**
 * The sections of a text that may be streaming. One huge block, or a text with link or footnote definitions, has to be
 * redrawn whole; its additions are then gathered for a time in proportion to its length, which keeps the cost level.
 */
export function useGrowingDocument(content: () => string, parser = answerParser) {
  const parse = createGrowingDocument(parser)
  const shown = shallowRef(content())
  const parsed = computed(() => parse(shown.value))
  let pause: ReturnType<typeof setTimeout> | undefined

  function catchUp(): void {
    clearTimeout(pause)
    pause = undefined
    shown.value = content()
  }

  watch(content, (text) => {
    const { openLength } = parsed.value
    if (openLength <= SHORT_CHARACTERS || !text.startsWith(shown.value)) catchUp()
    else pause ??= setTimeout(catchUp, Math.min(openLength / CHARACTERS_PER_PAUSE_MS, LONGEST_PAUSE_MS))
  })
  onScopeDispose(() => clearTimeout(pause))

  return computed(() => parsed.value.sections)
}
