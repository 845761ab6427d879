import {
  allowsScrolling,
  documentScroller,
  isHiddenForScrollbar,
  isScrollableAxis,
  resolveScrollTarget,
  SCROLLBAR_FADE_MS,
  SCROLLBAR_HIDE_MS,
  SCROLLBAR_OVERLAY_SELECTOR as COVERS,
} from './geometry'
import { isDrawable, ScrollbarHint } from './hint'
import { needsTrack } from './measure'
import { PanelDrags } from './panel-drags'
import { RestyledElements } from './restyled-elements'
import type { Dragging } from './track'
import { FrameView } from './view'
import './scrollbars.css'

const WATCHED_ATTRIBUTES = ['class', 'style', 'hidden', 'inert', 'open', 'width', 'height', 'data-dragging']

/** A sheet replaces rows in every frame of a scroll. Nothing in them scrolls, and they do not size their container. */
const isInSheetRow = (node: Node) => node instanceof Element && node.closest('.ag-row') !== null

/** Time budget per frame for hit-testing bars that have not moved. */
const PROBE_MS = 1
/** The least time between two rounds of those hit tests; longer while something scrolls and frames are tight. */
const PROBE_PAUSE_MS = 100
const SCROLLING_PROBE_PAUSE_MS = 1000
const REST_MS = 150
/** A notice or a longer line moves boxes once or twice, and hidden bars would blink. */
const MOST_JUMPS = 2

/** Draws the scrollbars of everything in the root, in one layer above it. */
export function installOverlayScrollbars(root: HTMLElement): () => void {
  const layer = new ScrollbarLayer(root)
  return () => layer.remove()
}

function isInsideAny(element: Element, ancestors: Set<Element>): boolean {
  if (ancestors.size === 0) return false
  for (let node: Element | null = element; node; node = node.parentElement) if (ancestors.has(node)) return true
  return false
}

class ScrollbarLayer {
  private readonly element = document.createElement('div')
  private readonly before: string | undefined
  private readonly hints = new Map<Element, ScrollbarHint>()
  /** Every element that could scroll horizontally; the others are discovered by their scroll events. */
  private readonly containers = new Set<HTMLElement>()
  private readonly toScan = new Set<Element>()
  /** Elements whose children changed since the last frame. */
  private readonly changedParents = new Set<Node | null>()
  /** Nodes in which something changed, loaded or scrolled since the last frame, and all their ancestors. */
  private readonly touched = new Set<Node>()
  private readonly restyled = new RestyledElements((element) => this.scanLater(element))
  private readonly panelDrags = new PanelDrags()
  private readonly dragging: Dragging = { end() {} }
  private readonly sizes = new ResizeObserver((changes) => this.onResize(changes))
  private readonly sized = new WeakSet<Element>()
  private readonly changes = new MutationObserver((records) => this.onChanges(records))
  private readonly removed = new AbortController()
  private frame = 0
  private readonly toProbe = new Set<ScrollbarHint>()
  private probePause: ReturnType<typeof setTimeout> | undefined
  private probedAt = 0
  private restTimer: ReturnType<typeof setTimeout> | undefined
  /** Since the last rest. */
  private jumps = 0
  /** A dialog, menu or tooltip was added, removed or changed: no bar may show over it for even a frame. */
  private isCoverChanged = false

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
    document.addEventListener('load', ({ target }) => this.touch(target as Node), {
      signal,
      capture: true,
      passive: true,
    })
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
    this.restyled.dispose()
    cancelAnimationFrame(this.frame)
    clearTimeout(this.probePause)
    clearTimeout(this.restTimer)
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

  private touch(changed: Node): void {
    for (let node: Node | null = changed; node && !this.touched.has(node); node = node.parentNode)
      this.touched.add(node)
    this.schedule()
  }

  /** Resized or scrolled content may now cover bars that did not move, though never those of its own host. */
  private recheck(scrolled?: Node): void {
    for (const hint of this.hints.values()) if (hint.host !== scrolled) this.toProbe.add(hint)
    this.schedule()
  }

  private scanLater(element: Element): void {
    this.toScan.add(element)
    this.changedParents.add(element.parentNode)
    this.touch(element)
  }

  /** All DOM reads first, then all writes. */
  private update(): void {
    const restyled = this.restyled.takeChanged()
    for (const element of restyled) this.observeIfScrollable(element)
    for (const panel of this.panelDrags.takeFinished()) this.toScan.add(panel)
    const hasScanned = this.toScan.size > 0
    // Inert content has no bars, and is scanned when it stops being inert.
    for (const element of this.toScan) if (element.isConnected && !element.closest('[inert]')) this.scan(element)
    for (const host of this.containers) {
      if (!host.isConnected) this.forget(host)
      else if (!this.hints.has(host) && (hasScanned || restyled.size > 0 || this.touched.has(host)))
        this.addIfNeeded(host)
    }
    this.toScan.clear()

    const view = new FrameView(this.element)
    const changedParents = [...this.changedParents]
    this.changedParents.clear()
    let hasMoved = false
    for (const hint of this.hints.values()) {
      const isRestyled = isInsideAny(hint.host, restyled)
      const moved = hint.read(view, hasScanned || isRestyled, this.touched.has(hint.host))
      hasMoved ||= moved === 'bars'
      if (moved === 'bars' || this.isCoverChanged) {
        hint.probe(view)
        this.toProbe.delete(hint)
      } else if (moved === 'thumb' || isRestyled || changedParents.some((parent) => !hint.host.contains(parent))) {
        this.toProbe.add(hint)
      }
    }
    if (hasMoved) this.hideWhileMoving()
    this.isCoverChanged = false
    this.touched.clear()
    this.probeOthers(view)
    for (const hint of this.hints.values()) {
      if (hint.isNeeded) hint.draw()
      else this.removeHint(hint.host)
    }
  }

  /** Text that grows moves its boxes after the bars were drawn: a frame behind, those would strike through it. */
  private hideWhileMoving(): void {
    this.jumps += 1
    if (this.jumps > MOST_JUMPS) this.element.dataset.moving = 'true'
    clearTimeout(this.restTimer)
    this.restTimer = setTimeout(() => {
      this.jumps = 0
      delete this.element.dataset.moving
    }, REST_MS)
  }

  /** Bars that did not move may have become covered. With many bars this is spread over several frames. */
  private probeOthers(view: FrameView): void {
    if (this.probePause || this.toProbe.size === 0) return
    const end = performance.now() + PROBE_MS
    for (const hint of this.toProbe) {
      if (performance.now() > end) return this.schedule()
      this.toProbe.delete(hint)
      hint.probe(view)
    }
    this.probedAt = performance.now()
    this.pauseProbes()
  }

  private pauseProbes(): void {
    clearTimeout(this.probePause)
    this.probePause = setTimeout(() => {
      this.probePause = undefined
      if (this.toProbe.size > 0) this.schedule()
    }, PROBE_PAUSE_MS)
  }

  private scan(element: Element): void {
    const walker = document.createTreeWalker(element, NodeFilter.SHOW_ELEMENT, (node) =>
      node === this.element ? NodeFilter.FILTER_REJECT : NodeFilter.FILTER_ACCEPT,
    )
    for (let node: Node | null = element; node; node = walker.nextNode()) {
      this.panelDrags.note(node as Element)
      this.observeIfScrollable(node as Element)
    }
  }

  private observeIfScrollable(element: Element): void {
    const target = resolveScrollTarget(element)
    if (!(target instanceof HTMLElement) || this.containers.has(target)) return
    if (target !== documentScroller() && !allowsScrolling(getComputedStyle(target).overflowX)) return
    this.containers.add(target)
    this.sizes.observe(target)
  }

  private addIfNeeded(host: HTMLElement): void {
    if (needsTrack(host, getComputedStyle(host)) && isDrawable(host)) this.makeHint(host)
  }

  private makeHint(host: HTMLElement): ScrollbarHint {
    const hint = new ScrollbarHint(host, this.dragging, () => this.touch(host))
    this.hints.set(host, hint)
    this.element.append(hint.viewport)
    this.sizes.observe(host)
    return hint
  }

  private removeHint(host: Element): void {
    const hint = this.hints.get(host)
    if (!hint) return
    hint.remove()
    this.hints.delete(host)
    this.toProbe.delete(hint)
    if (!this.containers.has(host as HTMLElement)) this.sizes.unobserve(host)
  }

  private forget(host: HTMLElement): void {
    this.containers.delete(host)
    this.removeHint(host)
    this.sizes.unobserve(host)
  }

  private onChanges(records: MutationRecord[]): void {
    for (const { target, type, addedNodes, removedNodes, attributeName } of records) {
      if (this.element.contains(target) || isInSheetRow(target)) continue
      this.touch(target)
      if (type === 'characterData') continue
      for (const node of [...addedNodes, ...removedNodes]) {
        if (!(node instanceof Element) || node === this.element || isInSheetRow(node)) continue
        this.toScan.add(node)
        this.changedParents.add(target)
        this.isCoverChanged ||= node.matches(COVERS) || !!node.querySelector(COVERS)
      }
      if (!attributeName) continue
      const element = target as Element
      this.isCoverChanged ||= element.matches(COVERS)
      this.panelDrags.note(element)
      if (attributeName !== 'style' || !this.panelDrags.postpones(element)) this.restyled.add(element)
    }
  }

  private onResize(changes: ResizeObserverEntry[]): void {
    // An element's first notification only says that it is observed.
    if (changes.some(({ target }) => this.sized.has(target))) this.recheck()
    for (const { target } of changes) {
      this.sized.add(target)
      this.touch(target)
    }
  }

  private onScroll({ target: scrolled }: Event): void {
    const target = scrolled instanceof Node ? scrolled : document
    if (!target.contains(this.root) && !this.root.contains(target)) return
    this.touch(target)
    this.recheck(target)
    if (performance.now() - this.probedAt < SCROLLING_PROBE_PAUSE_MS) this.pauseProbes()
    const host = resolveScrollTarget(scrolled)
    if (!(host instanceof HTMLElement) || !this.root.contains(host) || this.element.contains(host)) return
    if (isHiddenForScrollbar(host) || !isScrollableAxis(host, 'y', getComputedStyle(host))) return
    const earlier = this.hints.get(host)
    const { scrollTop } = host
    if (earlier?.lastScrollTop === scrollTop) return
    const hint = earlier ?? this.makeHint(host)
    hint.lastScrollTop = scrollTop
    hint.wake(SCROLLBAR_HIDE_MS, SCROLLBAR_FADE_MS)
  }
}
