/*
 * Shares one scrollbar layer among its users: the first call installs it on the given root, later
 * calls ignore theirs, and the last release removes it.
 */
import { installOverlayScrollbars } from './layer'

let installed: { users: number; remove: () => void } | null = null

/** One reference-counted layer for the whole page. */
export function acquireOverlayScrollbars(root: HTMLElement = document.documentElement): () => void {
  installed ??= { users: 0, remove: installOverlayScrollbars(root) }
  const layer = installed
  layer.users += 1
  let isHeld = true
  return () => {
    if (!isHeld) return
    isHeld = false
    layer.users -= 1
    if (layer.users > 0) return
    layer.remove()
    if (installed === layer) installed = null
  }
}
