/*
 * Fills the #app element with scrolling boxes, with or without the overlay scrollbars, and then
 * alters one element on each frame. A show function must run before its matching change function,
 * which looks up its element by id in the page just shown.
 */
import { everyFrame } from '@/renderer/utils/testing/timing'
import { installOverlayScrollbars } from '../scrollbars/layer'

const app = document.querySelector<HTMLElement>('#app')!
let uninstall: (() => void) | undefined

function show(html: string, withLayer: boolean): void {
  // The previous layer is taken down while its main element is still in the page; the next line
  // replaces that element.
  uninstall?.()
  app.innerHTML = `<main>${html}</main>`
  uninstall = withLayer ? installOverlayScrollbars(app.querySelector('main')!) : undefined
}

export function showBoxes(count: number): void {
  const box = '<div style="height: 78px; overflow: auto"><p style="width: 300px">2024-08-30 1,214,860.32</p></div>'
  const grid = 'display: grid; grid-template-columns: repeat(20, 1fr); gap: 4px'
  show(`<div style="${grid}">${box.repeat(count)}</div><p id="ticker"></p>`, true)
}

export function changeText(frames: number): Promise<void> {
  const ticker = app.querySelector('#ticker')!
  return everyFrame(frames, (frame) => (ticker.textContent = String(frame)))
}

export function showElements(count: number, withLayer: boolean): void {
  const rows = '<div>2024-08-30</div>'.repeat(count)
  show(`<div style="height: 600px; overflow: auto"><div id="moving">${rows}</div></div>`, withLayer)
}

export function moveElements(frames: number): Promise<void> {
  const moving = app.querySelector<HTMLElement>('#moving')!
  return everyFrame(frames, (frame) => (moving.style.transform = `translateY(${frame}px)`))
}
