/*
 * Maps each icon key used by the step labels to its Lucide component; the Record type rejects a
 * missing key.
 */
import { BookOpen, Brain, FoldVertical, PenLine, Search, SquareTerminal, Wrench } from '@lucide/vue'
import type { Component } from 'vue'
import type { StepIcon } from './step-labels'

export const STEP_ICONS: Record<StepIcon, Component> = {
  book: BookOpen,
  brain: Brain,
  pen: PenLine,
  terminal: SquareTerminal,
  search: Search,
  wrench: Wrench,
  compaction: FoldVertical,
}
