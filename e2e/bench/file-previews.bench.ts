/*
 * Checks file previews for late loading, smooth scrolling and leaks. Each library has to load its
 * scripts with the first preview that needs them, so that part runs before anything else opens
 * such a file. The spreadsheet is the last of them and stays open for the scrolling checks, which
 * share the scroller that `scroll` leaves on `window`. Afterwards the previews are opened over and
 * over to compare live objects, and a focus event triggers a revision check that must not touch
 * the DOM.
 */
import { openFile, openWorkspaceFiles } from '../steps/workspace-files'
import {
  countMutations,
  frameCosts,
  frameTimes,
  liveObjects,
  mainThreadCost,
  median,
  report,
  scriptsLoadedKiB,
  withClient,
} from './toolkit'

const FRAMES = 200
const ROUNDS = 5
const FRAME_BUDGET_MS = 16

/** `script` is in the name of the chunk that holds the library. */
const LIBRARIES = [
  {
    name: 'PDF',
    file: 'knowledge/outlook.pdf',
    drawn: '.textLayer span',
    script: /\/pdf(_viewer|\.worker|-[\w-]{8}\.)/,
  },
  { name: 'Word', file: 'knowledge/outlook.docx', drawn: 'section.yune-docx', script: /\/word-view-/ },
  { name: 'Grid', file: 'uploads/trades.xlsx', drawn: '[row-index]', script: /\/SpreadsheetPreview-/ },
]

/** Scrolls the sheet once per frame. */
const scroll = (pixels: number, frames: number) => `(async () => {
  const scroller = [...document.querySelectorAll('.spreadsheet-preview *')].find((node) => node.scrollHeight > 1e6 && /auto|scroll/.test(getComputedStyle(node).overflowY))
  window.sheetScroller = scroller
  for (let frame = 0; frame < ${frames}; frame++) {
    scroller.scrollTop += ${pixels}
    await new Promise(requestAnimationFrame)
  }
})()`

await withClient({ loggedIn: true }, async (client) => {
  const main = await client.mainWindow()
  const scripts: string[] = []
  // Registered before the files are opened, so that no script request is missed. `count` filters
  // this list anew at each call.
  main.on('request', (request) => request.resourceType() === 'script' && scripts.push(request.url()))
  // Browsers keep about 250 resource entries by default and drop later ones, which would hide
  // scripts from a size based on them.
  await main.evaluate('performance.setResourceTimingBufferSize(5000)')
  const page = await openWorkspaceFiles(client)
  const show = async (file: string, drawn: string) => {
    await openFile(page, file)
    await page.locator(`.file-preview ${drawn}`).first().waitFor()
  }
  // Loads what previews have in common first, so that the sizes below are those of the libraries.
  await show('uploads/daily-bars.csv', 'table')

  for (const { name, file, drawn, script } of LIBRARIES) {
    const count = () => scripts.filter((url) => script.test(url)).length
    report(`${name} scripts loaded before the first such preview`, count(), '', { atMost: 0 })
    const before = await scriptsLoadedKiB(page)
    await show(file, drawn)
    report(`${name} scripts loaded with it`, count(), '', { atLeast: 1 })
    report('  their size', (await scriptsLoadedKiB(page)) - before, 'KiB')
  }

  const elements = () => page.locator('.spreadsheet-preview *').count()
  const atTop = await elements()
  let most = atTop
  // Nine jumps of 360,000 pixels cover 3,240,000. `most` keeps the highest count, as a sheet that
  // adds rows without removing old ones would grow with every jump.
  for (let jump = 0; jump < 9; jump++) {
    await page.evaluate(scroll(360_000, 1))
    await page.waitForTimeout(400)
    most = Math.max(most, await elements())
  }
  report('Elements of a sheet of 100,000 rows, at most', most, '')
  report('  against its first screen', most / atTop, '×', { atMost: 1.5 })

  // Up comes first because the jumps ended far down. Each round covers 200 × 100 = 20,000 pixels,
  // so five rounds up take 100,000 and the rounds down return over the same rows.
  for (const [direction, pixels] of Object.entries({ up: -100, down: 100 })) {
    const rounds = []
    while (rounds.length < ROUNDS) rounds.push(await frameCosts(page, () => page.evaluate(scroll(pixels, FRAMES))))
    const fast = rounds.map((cost) => cost.percentUnder(FRAME_BUDGET_MS))
    report(`Frames under 16 ms of main-thread time, scrolling ${direction}`, median(fast), '%', { atLeast: 95 })
    report('  in the worst of five rounds', Math.min(...fast), '%')
    report('  median main-thread time', median(rounds.map(({ medianMs }) => medianMs)), 'ms')
  }
  const costs: number[] = []
  // Relies on `sheetScroller` from an earlier `scroll`. The timeout inside the frame callback
  // resolves after that frame has been rendered, so its layout and paint belong to the step.
  const step = 'sheetScroller.scrollTop -= 100; new Promise((done) => requestAnimationFrame(() => setTimeout(done)))'
  for (let frame = 0; frame < FRAMES; frame++)
    costs.push((await mainThreadCost(page, () => page.evaluate(step))).totalMs)
  // A step can span several frames, and includes the work of driving it from outside.
  const fastSteps = costs.filter((cost) => cost < FRAME_BUDGET_MS).length
  // 190 fast steps of 200 give 95%.
  report('  single steps under 16 ms, with all that follows them', (100 * fastSteps) / FRAMES, '%')
  report(
    '  95th percentile of the frame interval',
    (await frameTimes(page, () => page.evaluate(scroll(-100, FRAMES)))).p95Ms,
    'ms',
  )
  // The global would keep the removed sheet alive and spoil the count of nodes below.
  await page.evaluate('delete window.sheetScroller')

  async function previewEachKind(rounds: number) {
    for (let round = 0; round < rounds; round++) for (const { file, drawn } of LIBRARIES) await show(file, drawn)
    // Ends on the plain table each time, so that both counts see the same view with no library
    // preview open.
    await show('uploads/daily-bars.csv', 'table')
    await page.waitForTimeout(1000)
    return liveObjects(page)
  }
  // Two rounds first create whatever is kept once; the five after them make the 15 previews in
  // which nothing more may pile up.
  const before = await previewEachKind(2)
  const after = await previewEachKind(5)
  report('Nodes gained in 15 previews', after.nodes - before.nodes, '', { atMost: 10 })
  report('Listeners gained', after.listeners - before.listeners, '', { atMost: 5 })
  report('PDF workers left', page.workers().length, '', { atMost: 0 })

  const mutations = await countMutations(page, '.workspace-panel .panel-body', async () => {
    // Both waits start before the event, as a quick response could otherwise arrive unnoticed.
    const checks = ['tree', 'files'].map((kind) => page.waitForResponse(new RegExp(`workspace/${kind}/revisions`)))
    await page.evaluate(`dispatchEvent(new Event('focus'))`)
    await Promise.all(checks)
    // Leaves time for changes that follow the responses.
    await page.waitForTimeout(1000)
  })
  report('DOM changes of an unchanged revision check', mutations, '', { atMost: 0 })
})
