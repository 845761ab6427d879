import { installOverlayScrollbars } from './layer'

let installed: { users: number; remove: () => void } | null = null

/** One layer for the whole page, for as long as anybody needs it. */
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
