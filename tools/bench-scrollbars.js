/*
 * Times the script work of the overlay scrollbar layer per animation frame, in a real Chromium.
 * The layer is bundled into a temporary folder, and its style and script go into a page of 200
 * overflowing boxes. measureFrames then runs inside that page and returns the number of bars and
 * the best average.
 */
import { mkdtemp, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium } from 'playwright-core'
import { bundle } from './bundle.js'
import { findChromium } from './find-chromium.js'

const BOXES = 200
const ROUNDS = 10
const FRAMES = 50

/** One frame of the scrollbar layer, in a page where every scrolling box can be seen and nothing has moved. */
export async function benchScrollbars() {
  const folder = await mkdtemp(join(tmpdir(), 'corvane-bench-'))
  const browser = await chromium.launch({ executablePath: findChromium() })
  try {
    const file = join(folder, 'layer.js')
    await bundle('renderer/research/foundation/kit/scrollbars/layer.ts', file, {
      sourcemap: false,
      platform: 'browser',
    })
    const page = await browser.newPage({ viewport: { width: 1300, height: 890 } })
    await page.setContent(pageOfBoxes(await readFile(join(folder, 'layer.css'), 'utf8')))
    // Other scripts of the page can't reach a module's exports, so the export statement becomes an
    // assignment to window, where measureFrames finds the function.
    const code = (await readFile(file, 'utf8')).replace(
      /export\s*\{[^}]*\};?/,
      'window.install = installOverlayScrollbars',
    )
    await page.addScriptTag({ content: code, type: 'module' })
    const { bars, ms } = await page.evaluate(measureFrames, [ROUNDS, FRAMES])
    // With fewer bars than boxes, the time would stand for less work than the printed text says.
    if (bars !== BOXES) throw new Error(`${bars} bars are shown for ${BOXES} boxes`)
    console.log(`Scrollbar layer over ${BOXES} scrolling boxes, nothing moved`)
    console.log(`  ${ms.toFixed(2)} ms a frame, best of ${ROUNDS} rounds of ${FRAMES} frames`)
  } finally {
    await browser.close()
    await rm(folder, { recursive: true, force: true })
  }
}

function pageOfBoxes(css) {
  const box = '<div class="box"><p>2024-08-30 1,214,860.32 0.71</p></div>'
  // Ten rows of 78 px and nine gaps of 4 px take 816 px of the 890 px viewport, and the 300 px
  // text overflows its much narrower column.
  return `<style>${css}
    .boxes { display: grid; grid-template-columns: repeat(20, 1fr); gap: 4px }
    .box { height: 78px; overflow: auto }
    .box p { width: 300px }
  </style><main><div class="boxes">${box.repeat(BOXES)}</div><p id="ticker"></p></main>`
}

/** Runs in the page. A changing text asks for each frame, as a live value does. */
async function measureFrames([rounds, frames]) {
  const request = window.requestAnimationFrame.bind(window)
  let spent = 0
  // This must come before the install, so that callbacks requested through window are timed from
  // then on. Only their script time counts, not the painting after them.
  window.requestAnimationFrame = (run) =>
    request((now) => {
      const start = performance.now()
      run(now)
      spent += performance.now() - start
    })
  window.install(document.querySelector('main'))
  const ticker = document.querySelector('#ticker')
  const averages = []
  // The first round warms up.
  for (let round = 0; round <= rounds; round++) {
    spent = 0
    for (let frame = 0; frame < frames; frame++) {
      ticker.textContent = `${round} ${frame}`
      // The unwrapped request keeps this wait out of the sum, and the timeout lets the frame's
      // other callbacks finish first.
      await new Promise((done) => request(() => setTimeout(done)))
    }
    averages.push(spent / frames)
  }
  const bars = document.querySelectorAll('.yune-scrollbar-track-x:not([hidden])').length
  return { bars, ms: Math.min(...averages.slice(1)) }
}
