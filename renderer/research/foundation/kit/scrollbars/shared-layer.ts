import { installOverlayScrollbars } from './layer'

let installed: { users: number; remove: () => void } | null = null

/** One reference-counted layer for the whole page. */
export function acquireOverlayScrollbars(root: HTMLElement = document.documentElement): () => void {
  const layer = (installed ??= { users: 0, remove: installOverlayScrollbars(root) })
  layer.users++
  let isHeld = true
  return () => {
    if (!isHeld) return
    isHeld = false
    if (--layer.users > 0) return
    layer.remove()
    if (installed === layer) installed = null
  }
}
