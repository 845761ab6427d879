import { SCROLLBAR_INSET, type Axis } from './geometry'
import type { BarMeasure, HostMeasure } from './measure'
import { createTrack, type Dragging, type Track } from './track'

const AXES: readonly Axis[] = ['x', 'y']
const px = (value: number) => `${value}px`

let lastOwnedId = 0

/** The bars of one scrolling element. */
export class ScrollbarHint {
  readonly viewport = document.createElement('div')
  lastScrollTop: number
  /** True from a vertical scroll until the bar is to fade. */
  active = false
  hideTimer: ReturnType<typeof setTimeout> | undefined
  removeTimer: ReturnType<typeof setTimeout> | undefined
  private readonly thumbs: Partial<Record<Axis, HTMLElement>> = {}
  private readonly tracks: Partial<Record<Axis, Track>> = {}
  private ownedId = ''
  private drawn = ''

  constructor(
    readonly host: HTMLElement,
    private readonly dragging: Dragging,
    private readonly onScrolled: () => void,
  ) {
    this.viewport.className = 'yune-scrollbar-viewport'
    this.lastScrollTop = host.scrollTop
  }

  get hasVerticalThumb(): boolean {
    return !!this.thumbs.y
  }

  get hasVerticalTrack(): boolean {
    return !!this.tracks.y
  }

  get isLeaving(): boolean {
    return this.removeTimer !== undefined
  }

  clearTimers(): void {
    clearTimeout(this.hideTimer)
    clearTimeout(this.removeTimer)
    this.hideTimer = this.removeTimer = undefined
  }

  remove(): void {
    this.clearTimers()
    for (const axis of AXES) this.removeBar(axis)
    this.viewport.remove()
  }

  removeBar(axis: Axis): void {
    this.tracks[axis]?.remove()
    this.thumbs[axis]?.remove()
    delete this.tracks[axis]
    delete this.thumbs[axis]
    this.drawn = ''
    if (!this.tracks.x && !this.tracks.y && this.ownedId) {
      if (this.host.id === this.ownedId) this.host.removeAttribute('id')
      this.ownedId = ''
    }
  }

  /** Writes nothing when all is as it was drawn before. */
  draw(measure: HostMeasure): void {
    const state = JSON.stringify([measure, this.active])
    if (state === this.drawn) return
    this.drawBox(measure)
    for (const axis of AXES) this.drawBar(axis, measure.wantsTrack[axis], measure.bars[axis])
    this.drawn = state
  }

  private drawBox({ layerBox, visible, radius, size, hitSize }: HostMeasure): void {
    const { style } = this.viewport
    style.left = px(layerBox.left)
    style.top = px(layerBox.top)
    style.width = px(layerBox.width)
    style.height = px(layerBox.height)
    style.borderRadius = radius
    const hidden = [
      visible.top - layerBox.top,
      layerBox.right - visible.right,
      layerBox.bottom - visible.bottom,
      visible.left - layerBox.left,
    ]
    style.clipPath = `inset(${hidden.map(px).join(' ')})`
    style.setProperty('--scrollbar-size', size)
    style.setProperty('--scrollbar-hit-size', hitSize)
  }

  private drawBar(axis: Axis, wantsTrack: boolean, bar: BarMeasure | undefined): void {
    if (!wantsTrack && this.tracks[axis]) this.removeBar(axis)
    if (!bar) {
      if (this.tracks[axis]) this.tracks[axis].element.hidden = true
      else this.removeBar(axis)
      return
    }

    const isNew = !this.thumbs[axis]
    const thumb = (this.thumbs[axis] ??= this.createThumb(axis))
    if (wantsTrack) this.tracks[axis] ??= this.createTrack(axis, thumb)
    const track = this.tracks[axis]?.element
    const isVertical = axis === 'y'

    const offset = bar.offset - (track ? SCROLLBAR_INSET : 0)
    thumb.style[isVertical ? 'height' : 'width'] = px(bar.thumb)
    thumb.style.transform = isVertical ? `translateY(${offset}px)` : `translateX(${offset}px)`
    const outer = track ?? thumb
    outer.hidden = !bar.isUncovered
    if (isVertical) outer.style.marginRight = px(bar.fromRight)
    if (track) {
      track.style[isVertical ? 'height' : 'width'] = px(bar.length)
      track.ariaValueMax = String(bar.max)
      track.ariaValueNow = String(Math.round(bar.position))
      track.setAttribute('aria-controls', this.host.id)
    }
    if (isVertical) {
      // Laid out as hidden first, or it would stand there at once instead of fading in.
      if (isNew && this.active) thumb.getBoundingClientRect()
      thumb.dataset.visible = String(this.active)
    }
  }

  private createThumb(axis: Axis): HTMLElement {
    const thumb = document.createElement('div')
    thumb.className = 'yune-scrollbar-thumb'
    thumb.dataset.axis = axis
    thumb.dataset.visible = String(axis === 'x')
    thumb.ariaHidden = 'true'
    this.viewport.append(thumb)
    return thumb
  }

  private createTrack(axis: Axis, thumb: HTMLElement): Track {
    if (!this.host.id) {
      do this.ownedId = `yune-scroll-${++lastOwnedId}`
      while (document.getElementById(this.ownedId))
      this.host.id = this.ownedId
    }
    const track = createTrack(this.host, axis, thumb, this.dragging, this.onScrolled)
    this.viewport.append(track.element)
    return track
  }
}
