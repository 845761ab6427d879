import {
  allowsScrolling,
  documentScroller,
  isHiddenForScrollbar,
  isScrollableAxis,
  resolveScrollTarget,
  SCROLLBAR_FADE_MS,
  SCROLLBAR_HIDE_MS,
} from './geometry'
import { ScrollbarHint } from './hint'
import { measureHost, wantsTrack } from './measure'
import { PanelDrags } from './panel-drags'
import type { Dragging } from './track'
import { FrameView } from './view'
import './scrollbars.css'

const WATCHED_ATTRIBUTES = ['class', 'style', 'hidden', 'inert', 'open', 'width', 'height', 'data-dragging']

/** Draws the scrollbars of everything in the root, in one layer above it. */
export function installOverlayScrollbars(root: HTMLElement): () => void {
  const layer = new ScrollbarLayer(root)
  return () => layer.remove()
}

class ScrollbarLayer {
  private readonly element = document.createElement('div')
  private readonly before: string | undefined
  private readonly hints = new Map<Element, ScrollbarHint>()
  /** Every element that could scroll sideways; the others are met when they scroll. */
  private readonly containers = new Set<HTMLElement>()
  private readonly toScan = new Set<Element>()
  private readonly panelDrags = new PanelDrags()
  private readonly dragging: Dragging = { end() {} }
  private readonly sizes = new ResizeObserver(() => this.schedule())
  private readonly changes = new MutationObserver((records) => this.onChanges(records))
  private readonly removed = new AbortController()
  private frame = 0

  constructor(private readonly root: HTMLElement) {
    this.element.className = 'yune-scrollbar-layer'
    this.before = root.dataset.overlayScrollbars
    root.dataset.overlayScrollbars = 'true'
    root.append(this.element)
    this.toScan.add(root)
    this.changes.observe(root, {
      subtree: true,
      childList: true,
      characterData: true,
      attributes: true,
      attributeFilter: WATCHED_ATTRIBUTES,
    })

    const { signal } = this.removed
    const schedule = () => this.schedule()
    window.addEventListener('scroll', (event) => this.onScroll(event), { signal, capture: true, passive: true })
    document.addEventListener('load', schedule, { signal, capture: true, passive: true })
    window.addEventListener('resize', () => this.scanLater(root), { signal })
    window.visualViewport?.addEventListener('resize', schedule, { signal })
    window.visualViewport?.addEventListener('scroll', schedule, { signal })
    this.schedule()
  }

  remove(): void {
    this.dragging.end()
    this.removed.abort()
    this.sizes.disconnect()
    this.changes.disconnect()
    cancelAnimationFrame(this.frame)
    for (const host of this.hints.keys()) this.removeHint(host)
    this.element.remove()
    if (this.before === undefined) delete this.root.dataset.overlayScrollbars
    else this.root.dataset.overlayScrollbars = this.before
  }

  private schedule(): void {
    this.frame ||= requestAnimationFrame(() => {
      this.frame = 0
      this.update()
    })
  }

  private scanLater(element: Element): void {
    this.toScan.add(element)
    this.schedule()
  }

  private update(): void {
    for (const panel of this.panelDrags.takeFinished()) this.toScan.add(panel)
    for (const element of this.toScan) if (element.isConnected) this.scan(element)
    this.toScan.clear()

    for (const host of this.containers) {
      if (!host.isConnected) this.forget(host)
      else if (!this.hints.has(host) && this.needsPermanentHint(host)) this.makeHint(host)
    }

    // First all that is read, then all that is written: the page is laid out once.
    const view = new FrameView(this.element)
    const measured = [...this.hints.values()].map((hint) => {
      const isShown = !isHiddenForScrollbar(hint.host) && hint.host.checkVisibility({ visibilityProperty: true })
      return { hint, measure: isShown && measureHost(hint.host, view, hint.active || hint.hasVerticalThumb) }
    })
    for (const { hint, measure } of measured) {
      const isNeeded = measure && (measure.wantsTrack.x || measure.wantsTrack.y || hint.active || hint.isLeaving)
      if (isNeeded) hint.draw(measure)
      else this.removeHint(hint.host)
    }
  }

  private scan(element: Element): void {
    const walker = document.createTreeWalker(element, NodeFilter.SHOW_ELEMENT, (node) =>
      node === this.element ? NodeFilter.FILTER_REJECT : NodeFilter.FILTER_ACCEPT,
    )
    for (let node: Node | null = element; node; node = walker.nextNode()) {
      this.panelDrags.note(node as Element)
      const target = resolveScrollTarget(node)
      if (!(target instanceof HTMLElement) || this.containers.has(target)) continue
      if (target !== documentScroller() && !allowsScrolling(getComputedStyle(target).overflowX)) continue
      this.containers.add(target)
      this.sizes.observe(target)
    }
  }

  private needsPermanentHint(host: HTMLElement): boolean {
    const style = getComputedStyle(host)
    const needsTrack =
      wantsTrack(host, 'x', style) || (wantsTrack(host, 'y', style) && isScrollableAxis(host, 'y', style))
    return needsTrack && !isHiddenForScrollbar(host) && host.checkVisibility({ visibilityProperty: true })
  }

  private makeHint(host: HTMLElement): ScrollbarHint {
    const hint = new ScrollbarHint(host, this.dragging, () => this.schedule())
    this.hints.set(host, hint)
    this.element.append(hint.viewport)
    this.sizes.observe(host)
    return hint
  }

  private removeHint(host: Element): void {
    this.hints.get(host)?.remove()
    this.hints.delete(host)
    if (!this.containers.has(host as HTMLElement)) this.sizes.unobserve(host)
  }

  private forget(host: HTMLElement): void {
    this.containers.delete(host)
    this.removeHint(host)
  }

  private onChanges(records: MutationRecord[]): void {
    for (const { target, type, addedNodes, attributeName } of records) {
      if (this.element.contains(target)) continue
      this.schedule()
      for (const node of addedNodes) if (node instanceof Element && node !== this.element) this.toScan.add(node)
      if (type !== 'attributes') continue
      this.panelDrags.note(target as Element)
      const canWait = attributeName === 'style' && this.panelDrags.postpones(target as Element)
      if (!canWait) this.toScan.add(target as Element)
    }
  }

  private onScroll({ target: scrolled }: Event): void {
    const target = scrolled instanceof Node ? scrolled : document
    if (!target.contains(this.root) && !this.root.contains(target)) return
    this.schedule()
    const host = resolveScrollTarget(scrolled)
    if (!(host instanceof HTMLElement) || !this.root.contains(host) || this.element.contains(host)) return
    if (isHiddenForScrollbar(host)) return

    const earlier = this.hints.get(host)
    const { scrollTop } = host
    const hasMoved =
      isScrollableAxis(host, 'y', getComputedStyle(host)) && (!earlier || earlier.lastScrollTop !== scrollTop)
    if (!hasMoved) return
    const hint = earlier ?? this.makeHint(host)
    hint.lastScrollTop = scrollTop
    hint.active = true
    hint.clearTimers()
    hint.hideTimer = setTimeout(() => this.fade(hint), SCROLLBAR_HIDE_MS)
  }

  private fade(hint: ScrollbarHint): void {
    hint.active = false
    this.schedule()
    if (hint.hasVerticalTrack) return
    hint.removeTimer = setTimeout(() => {
      hint.removeTimer = undefined
      hint.removeBar('y')
      this.schedule()
    }, SCROLLBAR_FADE_MS)
  }
}
