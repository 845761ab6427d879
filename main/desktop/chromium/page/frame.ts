/*
 * Watches the page for signs of focus, resizing and links to other programs, and reports them to
 * the adapter through a single binding. With an overlay it also draws window buttons, whose
 * presses take the same way, and lets the adapter repaint them.
 */
import { PAINT_OVERLAY, REPORT_BINDING, type FrameFacts, type FrameReport } from '../page-facts'
import { exposeToAdapter, takeBinding } from './bindings'
import { WindowButtons } from './window-buttons'

const LOADED_BY_THE_PAGE = ['http:', 'https:', 'blob:', 'data:', 'about:', 'file:', 'javascript:']

/** The part of a desktop window that Chromium leaves to the system: its buttons, its focus, links to other programs. */
export function install({ overlay }: FrameFacts): void {
  const report = takeBinding<(report: FrameReport) => void>(REPORT_BINDING)

  for (const sign of ['pointerdown', 'keydown'] as const) {
    addEventListener(sign, () => report({ kind: 'focus' }), { capture: true, passive: true })
  }
  addEventListener('resize', () => report({ kind: 'resize' }))
  addEventListener('click', (click) => {
    // The composed path also reaches a link around the clicked element or inside an open shadow
    // tree.
    const link = click.composedPath().find((target) => target instanceof HTMLAnchorElement && target.href)
    if (click.defaultPrevented || !(link instanceof HTMLAnchorElement)) return
    if (LOADED_BY_THE_PAGE.includes(link.protocol)) return
    click.preventDefault()
    report({ kind: 'leave', url: link.href })
  })

  if (!overlay) return
  const buttons = new WindowButtons(overlay, (button) => report({ kind: 'button', button }))
  exposeToAdapter(PAINT_OVERLAY, buttons.paint)
}
