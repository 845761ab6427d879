/*
 * Draws the scrollbars of one host element into a layer of their own. `read` measures the host,
 * `probe` finds out where a bar can be seen, and `draw` writes the result to the DOM; without a
 * measure, the last two do nothing. `wake` runs the timed life of the vertical bar, and `onChange`
 * tells the owner that another pass is due. A bar is a bare thumb, or a thumb with a permanent
 * track where the measure asks for one.
 */
import { isHiddenForScrollbar, SCROLLBAR_INSET, type Axis } from './geometry'
import { findBarPlace, measureHost, type BarMeasure, type BarPlace, type HostMeasure } from './measure'
import { createTrack, type Dragging, type Track } from './track'
import type { FrameView } from './view'

const AXES: readonly Axis[] = ['x', 'y']
const px = (value: number) => `${value}px`
/**
 * Walks `a` alone, so the fresh values go first: against an empty `b`, a number meets undefined
 * and counts as different.
 */
const isSame = (a: number[], b: number[]) => a.every((value, at) => value === b[at])

let lastOwnedId = 0

/**
 * The option makes `visibility: hidden` count as invisible too.
 */
export const isDrawable = (host: Element): boolean =>
  !isHiddenForScrollbar(host) && host.checkVisibility({ visibilityProperty: true })

/** The bars of one scrolling element. */
export class ScrollbarHint {
  readonly viewport = document.createElement('div')
  lastScrollTop: number
  private readonly thumbs: Partial<Record<Axis, HTMLElement>> = {}
  private readonly tracks: Partial<Record<Axis, Track>> = {}
  /**
   * Bars stay hidden until a probe has found a place for them.
   */
  private readonly places: Record<Axis, BarPlace> = { x: 'covered', y: 'covered' }
  /**
   * The id lent to a host that had none; empty while there is none to take back.
   */
  private ownedId = ''
  private place: number[] = []
  private content: number[] = []
  private measure: HostMeasure | undefined
  /** Read or probed since it was drawn. */
  private isStale = false
  private drawn = ''
  /** True from a vertical scroll until the bar is to fade. */
  private isActive = false
  private timer: ReturnType<typeof setTimeout> | undefined

  constructor(
    readonly host: HTMLElement,
    private readonly dragging: Dragging,
    private readonly onChange: () => void,
  ) {
    this.viewport.className = 'yune-scrollbar-viewport'
    this.lastScrollTop = host.scrollTop
  }

  /** Shows the vertical bar, fades it after a delay and then removes it, unless it has a permanent track. */
  wake(hideAfter: number, removeAfter: number): void {
    this.setActive(true)
    // Another scroll replaces the pending timer, so the bar stays for as long as scrolling goes
    // on.
    this.later(hideAfter, () => {
      this.setActive(false)
      if (this.tracks.y) return
      this.later(removeAfter, () => {
        this.removeBar('y')
        this.onChange()
      })
    })
  }

  get isNeeded(): boolean {
    // A pending timer keeps the hint alive while its vertical bar is shown or fading.
    return !!this.measure && (this.measure.wantsTrack.x || this.measure.wantsTrack.y || this.timer !== undefined)
  }

  remove(): void {
    // A timer left running would still call `onChange` after the removal.
    clearTimeout(this.timer)
    for (const axis of AXES) this.removeBar(axis)
    this.viewport.remove()
  }

  /**
   * Measures the host if it may have changed, and returns what has moved. The scroll metrics are the costly part, so
   * they are read only when the box has changed, or `isTouched` says that its content may have.
   */
  read(view: FrameView, isRestyled: boolean, isTouched: boolean): 'bars' | 'thumb' | 'nothing' {
    const place = view.placeOf(this.host)
    const hasSameBox = isSame(place, this.place)
    // Leaves before the scroll metrics are read, which can force a layout.
    if (hasSameBox && !isRestyled && !isTouched) return 'nothing'
    const { scrollLeft, scrollTop, scrollWidth, scrollHeight } = this.host
    const content = [scrollLeft, scrollTop, scrollWidth, scrollHeight]
    const hasSameContent = isSame(content, this.content)
    if (hasSameBox && hasSameContent && !isRestyled) return 'nothing'
    const before = this.measure
    this.place = place
    this.content = content
    this.isStale = true
    // The thumb outlives `isActive` while it fades, so it must keep the vertical bar measured
    // until then.
    const measure = isDrawable(this.host) ? measureHost(this.host, view, this.isActive || !!this.thumbs.y) : undefined
    this.measure = measure
    // Compares whether a bar exists, not its numbers: a bar that comes or goes counts as a change
    // of the bars, one that moves does not.
    if (!hasSameBox || AXES.some((axis) => !before?.bars[axis] !== !measure?.bars[axis])) return 'bars'
    // A track stays in place while its host scrolls or its content grows.
    return !hasSameContent && measure?.bars.y && !measure.wantsTrack.y ? 'thumb' : 'nothing'
  }

  /** Finds out whether something covers the bars. */
  probe(view: FrameView): void {
    if (!this.measure) return
    this.isStale = true
    for (const axis of AXES) this.places[axis] = findBarPlace(this.host, axis, this.measure, view)
  }

  /** Skips DOM writes when nothing changed since the last draw. */
  draw(): void {
    const { measure } = this
    if (!measure || !this.isStale) return
    this.isStale = false
    // Whatever the drawing depends on has to be in this string, or a change to it alone would not
    // be drawn.
    const picture = JSON.stringify([measure, this.places, this.isActive])
    if (picture === this.drawn) return
    this.drawBox(measure)
    for (const axis of AXES) this.drawBar(axis, measure)
    // Set last, because `drawBar` may call `removeBar`, which empties it.
    this.drawn = picture
  }

  private setActive(isActive: boolean): void {
    if (isActive && this.isActive) return this.onChange()
    this.isActive = isActive
    // Forgetting the box makes the next `read` measure again. Otherwise an unchanged host would
    // return early, and the fade would not be drawn.
    this.place = []
    this.onChange()
  }

  private later(delay: number, run: () => void): void {
    clearTimeout(this.timer)
    this.timer = setTimeout(() => {
      // Cleared before `run`, which may start the next timer and must not have it overwritten.
      this.timer = undefined
      run()
    }, delay)
  }

  private removeBar(axis: Axis): void {
    this.tracks[axis]?.remove()
    this.thumbs[axis]?.remove()
    delete this.tracks[axis]
    delete this.thumbs[axis]
    // Forces the next drawing, even if the measure is the same as before.
    this.drawn = ''
    if (!this.tracks.x && !this.tracks.y && this.ownedId) {
      // The id goes back once no track refers to it, unless someone has changed it meanwhile.
      if (this.host.id === this.ownedId) this.host.removeAttribute('id')
      this.ownedId = ''
    }
  }

  private drawBox({ layerBox, visible, radius, size, hitSize }: HostMeasure): void {
    const { style } = this.viewport
    style.left = px(layerBox.left)
    style.top = px(layerBox.top)
    style.width = px(layerBox.width)
    style.height = px(layerBox.height)
    style.borderRadius = radius
    // In the order of `inset`: top, right, bottom, left. A layer from 100 whose visible part
    // begins at 120 loses 20px at the top.
    const cut = [
      visible.top - layerBox.top,
      layerBox.right - visible.right,
      layerBox.bottom - visible.bottom,
      visible.left - layerBox.left,
    ]
    style.clipPath = cut.some((side) => side > 0) ? `inset(${cut.map(px).join(' ')})` : ''
    style.setProperty('--scrollbar-size', size)
    style.setProperty('--scrollbar-hit-size', hitSize)
  }

  private drawBar(axis: Axis, { box, layerBox, wantsTrack, bars }: HostMeasure): void {
    const bar = bars[axis]
    // The thumb goes with its track; if a bar is still due, a bare thumb is created below.
    if (!wantsTrack[axis] && this.tracks[axis]) this.removeBar(axis)
    if (!bar) {
      // A track that is still wanted is only hidden, so it need not be rebuilt when the bar
      // returns.
      if (this.tracks[axis]) this.tracks[axis].element.hidden = true
      else this.removeBar(axis)
      return
    }

    const isNew = !this.thumbs[axis]
    const thumb = this.thumbs[axis] ?? this.createThumb(axis)
    this.thumbs[axis] = thumb
    if (wantsTrack[axis]) this.tracks[axis] ??= this.createTrack(axis, thumb)
    const track = this.tracks[axis]?.element
    // The offset counts from the host's edge, but a track already starts 8 further in: 296 becomes
    // 288 inside it.
    const offset = bar.offset - (track ? SCROLLBAR_INSET : 0)
    thumb.style[axis === 'y' ? 'height' : 'width'] = px(bar.thumb)
    thumb.style.transform = axis === 'y' ? `translateY(${offset}px)` : `translateX(${offset}px)`
    if (track) this.drawTrack(track, axis, bar)
    const outer = track ?? thumb
    outer.hidden = this.places[axis] === 'covered'
    if (axis === 'x') return
    // An inner bar moves in by the space between the two right edges: 500 and 480 give 20px.
    outer.style.marginRight = px(this.places.y === 'inner' ? layerBox.right - box.right : 0)
    // Laid out as invisible first: the bar fades in.
    if (isNew && this.isActive) thumb.getBoundingClientRect()
    thumb.dataset.visible = String(this.isActive)
  }

  private drawTrack(track: HTMLElement, axis: Axis, { length, max, position }: BarMeasure): void {
    track.style[axis === 'y' ? 'height' : 'width'] = px(length)
    track.ariaValueMax = String(max)
    track.ariaValueNow = String(Math.round(position))
    track.setAttribute('aria-controls', this.host.id)
  }

  private createThumb(axis: Axis): HTMLElement {
    const thumb = document.createElement('div')
    thumb.className = 'yune-scrollbar-thumb'
    thumb.dataset.axis = axis
    // The horizontal thumb is visible from the start; the vertical one begins invisible so that it
    // can fade in.
    thumb.dataset.visible = String(axis === 'x')
    thumb.ariaHidden = 'true'
    this.viewport.append(thumb)
    return thumb
  }

  private createTrack(axis: Axis, thumb: HTMLElement): Track {
    // `aria-controls` needs an id to point to, so a host without one gets the first that is free
    // in the document.
    if (!this.host.id) {
      do this.ownedId = `yune-scroll-${++lastOwnedId}`
      while (document.getElementById(this.ownedId))
      this.host.id = this.ownedId
    }
    const track = createTrack(this.host, axis, thumb, this.dragging, this.onChange)
    this.viewport.append(track.element)
    return track
  }
}
