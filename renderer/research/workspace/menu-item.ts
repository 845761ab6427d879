/*
 * Builds a context menu entry with an icon of size 14; options are spread last, so they override.
 */
import { h, type Component } from 'vue'
import type { ContextMenuEntry } from '@/renderer/research/foundation/kit'

export function menuItem(
  id: string,
  label: string,
  icon: Component,
  onSelect: ContextMenuEntry['onSelect'],
  options: Partial<ContextMenuEntry> = {},
): ContextMenuEntry {
  return { id, label, icon: h(icon, { size: 14 }), onSelect, ...options }
}
