/*
 * Draws three window buttons in a shadow tree at the top right of the page and tells the page how
 * much of the header they leave free. The current overlay is the shared state: `paint` stores it
 * and rebuilds the buttons from it, and the geometry reads its height whenever it is asked. Both
 * follow the window's resize event.
 */
import type { TitleBarOverlay } from '../../shell'
import type { WindowButton } from '../page-facts'

const BUTTON_WIDTH = 46
const SHAPES: Record<WindowButton, string> = {
  minimize: 'M0 5.5h10',
  maximize: 'M.5 .5h9v9h-9z',
  close: 'M.5 .5l9 9M9.5 .5l-9 9',
}
const RESTORE_SHAPE = 'M.5 2.5h7v7h-7zM2.5 2.5v-2h7v7h-2'

/** The system's window buttons over the page's header, and the geometry that pages read to stay clear of them. */
export class WindowButtons {
  private readonly host = document.createElement('div')
  /**
   * A closed shadow tree keeps the page's selectors away from the buttons, and their styles away
   * from the page.
   */
  private readonly shadow = this.host.attachShadow({ mode: 'closed' })
  private readonly style = new CSSStyleSheet()

  constructor(
    private overlay: TitleBarOverlay,
    private readonly press: (button: WindowButton) => void,
  ) {
    Object.defineProperty(navigator, 'windowControlsOverlay', { value: this.geometry() })
    this.shadow.adoptedStyleSheets = [this.style]
    this.paint(overlay)
    // The middle button's shape depends on the window's size, so a resize repaints with the last
    // overlay.
    addEventListener('resize', () => this.paint(this.overlay))
    // The document may still be without its root, and frameworks may rebuild the body: the root element stays.
    const place = () => document.documentElement?.append(this.host)
    if (document.documentElement) {
      place()
      return
    }
    const rootWatcher = new MutationObserver(() => {
      place()
      rootWatcher.disconnect()
    })
    rootWatcher.observe(document, { childList: true })
  }

  /**
   * An arrow function, because `install` hands it to the adapter without its object and it still
   * needs `this`.
   */
  paint = (overlay: TitleBarOverlay): void => {
    this.overlay = overlay
    // Judged by size alone: on a screen with 1920 by 1040 available, a window of 1920 by 1040
    // counts as maximized, one of 1900 by 1040 does not.
    const maximized = outerWidth >= screen.availWidth && outerHeight >= screen.availHeight
    this.style.replaceSync(`
      :host { position: fixed; z-index: 2147483647; top: 0; right: 0; display: flex; app-region: no-drag; }
      button { width: ${BUTTON_WIDTH}px; height: ${overlay.height}px; padding: 0; border: 0; outline: 0;
        background: ${overlay.color}; color: ${overlay.symbolColor}; }
      button:hover { background: rgb(128 128 128 / 0.25); }
      button[name='close']:hover { background: #c42b1c; color: #fff; }
      svg { display: block; width: 10px; height: 10px; margin: auto; fill: none; stroke: currentcolor; }
    `)
    // Each paint starts from an empty tree; otherwise every resize would add three more buttons.
    this.shadow.replaceChildren()
    for (const [name, shape] of Object.entries(SHAPES) as [WindowButton, string][]) {
      const button = document.createElement('button')
      button.name = name
      // Keeps the buttons out of the page's tab order.
      button.tabIndex = -1
      const path = name === 'maximize' && maximized ? RESTORE_SHAPE : shape
      button.innerHTML = `<svg viewBox="0 0 10 10"><path d="${path}"/></svg>`
      button.addEventListener('click', () => this.press(name))
      this.shadow.append(button)
    }
  }

  /** Replaces the browser's own object, which works only in installed web applications. */
  private geometry(): EventTarget {
    // Three buttons of 46 pixels take 138, so a page 1280 wide has 1142 left for its header.
    // Computed per call, since width and overlay change.
    const area = () => new DOMRect(0, 0, innerWidth - BUTTON_WIDTH * Object.keys(SHAPES).length, this.overlay.height)
    const target = Object.assign(new EventTarget(), {
      visible: true,
      getTitlebarAreaRect: area,
      ongeometrychange: null,
    })
    // Pages that lay out their header by the geometry learn here that it changed, with the new
    // area in the event.
    addEventListener('resize', () =>
      target.dispatchEvent(Object.assign(new Event('geometrychange'), { visible: true, titlebarAreaRect: area() })),
    )
    return target
  }
}
