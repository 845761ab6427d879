/*
 * Checks that the factor library loads no editor code, that typing costs about the same in a long
 * source as in a short one, and that the navigator has no more elements with 5,000 assets than
 * with 200. The first client covers the library and the editor, in that order, since opening a
 * factor would load the editor scripts; the navigator has its own bench page.
 */
import { mainThreadCost, median, report, scriptsLoadedKiB, withBenchPage, withClient } from './toolkit'

const FACTOR = 'fa0000000000000000000001'
const TYPED = ' + close.shift(5) - 1'
const ROUNDS = 7

/** Methods of ten lines each. */
function sourceOf(lineCount: number): string {
  const line = (at: number) =>
    at % 10 === 1 ? `    def step_${at}(self, close):` : `        value = close.shift(${at % 60}) / 2`
  return Array.from({ length: lineCount }, (_, at) => (at === 0 ? 'class Long(Factor):' : line(at))).join('\n')
}

await withClient({ loggedIn: true }, async (client) => {
  const page = await client.open('/factors')
  // Makes the library the first page of a fresh document, whose resource entries start empty.
  await page.reload()
  await page.getByText('已显示全部因子').waitFor()
  report('Scripts loaded with the library as the first page', await scriptsLoadedKiB(page), 'KiB')
  const scripts = await page.evaluate<string[]>(`Promise.all(performance.getEntriesByType('resource')
    .filter(({ name }) => name.endsWith('.js')).map(async ({ name }) => (await fetch(name)).text()))`)
  const withEditor = scripts.filter((script) => script.includes('cm-activeLine'))
  report('Editor scripts loaded with the library list', withEditor.length, '', { atMost: 0 })

  await client.open(`/factors/${FACTOR}`)
  await page.getByText('核心指标').first().waitFor()

  async function keystrokeCost(lineCount: number): Promise<number> {
    // Differs for each length, so that seeing it proves that the editor has taken over the new
    // source. It is also the first line, hence `lineCount - 1` below.
    const marker = `# ${lineCount} lines`
    const code = `${marker}\n${sourceOf(lineCount - 1)}`
    await client.control('site', 'research/corvane/lab', { edit: { id: FACTOR, code } })
    await page.locator('.cm-content').click({ position: { x: 5, y: 5 } })
    // The editor draws only the lines near the viewport, so the marker has to be scrolled into
    // view.
    await page.keyboard.press('Control+Home')
    await page.getByText(marker).waitFor()
    await page.keyboard.press('Control+End')
    const costs = []
    for (let round = 0; round < ROUNDS; round++) {
      // Starts a new line outside the measurement, so that each round types the same 21 characters
      // into a line of the same length.
      await page.keyboard.type('\nvalue = 1')
      costs.push((await mainThreadCost(page, () => page.keyboard.type(TYPED, { delay: 30 }))).totalMs)
    }
    // A save still under way would otherwise fall into the next measurement.
    await page.getByText('已保存', { exact: true }).waitFor()
    return median(costs) / TYPED.length
  }

  // Warms up the editor; the result is dropped on purpose.
  await keystrokeCost(60)
  const short = await keystrokeCost(50)
  const long = await keystrokeCost(5000)
  report('A keystroke in a source of 50 lines', short, 'ms')
  report('A keystroke in a source of 5,000 lines', long, 'ms')
  report('Long against short', long / short, '×', { atMost: 1.5 })
})

await withBenchPage('renderer/research/documents/testing/navigator-bench.ts', async ({ call }) => {
  const few = await call<number>('countElements', 200)
  report('Elements of the navigator with 200 assets', few, '')
  report('The same with 5,000 assets', await call<number>('countElements', 5000), '', { atMost: few })
})
