import { computed, inject, provide, shallowReactive, type InjectionKey, type WritableComputedRef } from 'vue'
import type { ScrollAnchor } from './scroll-anchor'
import { UNMEASURED, type ListWindow } from './virtual-rows'

/** Where one conversation is being read, and what is open in it. It outlives the page's view and its rows. */
export interface ConversationPlace {
  /** What the reader is looking at; null while the view follows the end of the conversation. */
  anchor: ScrollAnchor | null
  /** When the reader last went to the end, opened the conversation, or sent something and wanted to see it. */
  followedAt: number
  /** The part of the list that was last in view. */
  window: ListWindow
  /** Measured row heights by row id. */
  readonly heights: Map<string, number>
  /** Keys of the opened steps and unfolded messages. */
  readonly opened: Set<string>
}

export const createConversationPlace = (): ConversationPlace =>
  shallowReactive({
    anchor: null,
    followedAt: performance.now(),
    window: UNMEASURED,
    heights: new Map(),
    opened: shallowReactive(new Set<string>()),
  })

export function followEnd(place: ConversationPlace): void {
  place.anchor = null
  place.followedAt = performance.now()
}

const OPENED: InjectionKey<() => Set<string>> = Symbol('opened-sections')

export const provideOpenedSections = (opened: () => Set<string>): void => provide(OPENED, opened)

/** Whether a section is open. Its row may be destroyed and created again meanwhile. */
export function useOpenedSection(key: () => string): WritableComputedRef<boolean> {
  const own = shallowReactive(new Set<string>())
  const opened = inject(OPENED, () => own)
  return computed({
    get: () => opened().has(key()),
    set(isOpen) {
      if (isOpen) opened().add(key())
      else opened().delete(key())
    },
  })
}
