/*
 * Checks the strategy page for late loading, smooth dragging and steady streaming. The account
 * list must come without the chart and markdown libraries, and the strategy view must bring both.
 * Two splitters are then dragged step by step, and finally a long reply is fed in pieces to
 * compare the CPU cost near its start with the cost at 20,000 characters.
 */
import type { Page } from 'playwright-core'
import { AGENT_STRATEGY, askAgent, dragHandle, openStrategyPage, selectStrategy } from '../steps/strategy-page'
import { mainThreadCost, median, report, withClient } from './toolkit'

/** The pace of a fast model. */
const PIECE_LENGTH = 20
const PIECE_PAUSE_MS = 20
const MEASURED_PIECES = 100
const DRAG_MOVES = 60
const FRAME_MS = 16

/**
 * The doubled backslashes keep each line break as an escape, as it must stand inside a JSON
 * string.
 */
const WEEK =
  '### 本周复盘\\n\\n价差在均值附近**窄幅震荡**，成交量低于近期均值，信号权重随之下调。\\n\\n- 偏离：0.4 个标准差\\n- 操作：继续持有\\n\\n'
/**
 * The JSON stays unclosed, like a reply still being written. The feeds below take 2,000 + 18,000 +
 * 2,000 characters, which the repeated text exceeds.
 */
const ANALYSIS = `{"analysis": "${WEEK.repeat(400)}`

/** Counts loaded scripts by a text that only the library contains. */
const scriptsWith = (page: Page, mark: string) =>
  page.evaluate<number>(`Promise.all(
    performance.getEntriesByType('resource').filter(({ name }) => name.endsWith('.js')).map(async ({ name }) => (await fetch(name)).text()),
  ).then((scripts) => scripts.filter((script) => script.includes(${JSON.stringify(mark)})).length)`)

/**
 * Counts the libraries found, not the scripts: three scripts with the first mark and none with the
 * second give 1.
 */
async function heavyLibraries(page: Page): Promise<number> {
  const counts = await Promise.all(['_echarts_instance_', 'md-table-wrap'].map((mark) => scriptsWith(page, mark)))
  return counts.filter(Boolean).length
}

async function reportDrag(page: Page, label: string, name: string, move: { x: number; y: number }): Promise<void> {
  await dragHandle(page, name, {})
  const { x, y, width, height } = (await page.getByRole('separator', { name }).boundingBox())!
  // No move comes before this press, so it lands where dragHandle left the pointer.
  await page.mouse.down()
  const costs: number[] = []
  for (let step = 1; step <= DRAG_MOVES; step++) {
    const { totalMs } = await mainThreadCost(page, async () => {
      // Positions count from the handle's centre before the drag: with x at 2, step 10 is 20
      // pixels to the right.
      await page.mouse.move(x + width / 2 + move.x * step, y + height / 2 + move.y * step)
      // The timer set in the animation frame fires after that frame's callbacks, so the work of
      // this move falls inside the measurement.
      await page.evaluate('new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)))')
    })
    costs.push(totalMs)
  }
  await page.mouse.up()
  const fastFrames = costs.filter((cost) => cost < FRAME_MS).length
  report(`Median CPU of a frame while dragging ${label}`, median(costs), 'ms')
  // 57 of 60 frames make exactly 95% and pass, while 56 make 93.3% and miss.
  report(`Frames under ${FRAME_MS} ms of CPU while dragging ${label}`, (100 * fastFrames) / DRAG_MOVES, '%', {
    atLeast: 95,
  })
}

await withClient({ loggedIn: true }, async (client) => {
  const page = await openStrategyPage(client)
  await client.open('/future-account')
  // Starts the list of resources afresh, so that only this page's scripts are searched.
  await page.reload()
  // The browser lists only 250 by itself.
  await page.evaluate('performance.setResourceTimingBufferSize(1000)')
  await page.getByRole('row', { name: /主力账户/ }).waitFor()
  report('Chart and markdown libraries on the account list', await heavyLibraries(page), '', { atMost: 0 })

  await client.open('/firmoffer-list')
  await selectStrategy(page, AGENT_STRATEGY)
  await page.getByText('分析结果').last().waitFor()
  await page.getByRole('img', { name: '收益图表' }).locator('canvas').waitFor()
  // Also shows that both marks still occur in the build, without which the zero above would mean
  // nothing.
  report('Chart and markdown libraries with the strategy view', await heavyLibraries(page), '', { atLeast: 2 })

  await reportDrag(page, 'the panel splitter', '调整助手宽度', { x: 2, y: 0 })
  await reportDrag(page, 'the chart splitter', '调整图表高度', { x: 0, y: 1 })

  await askAgent(page, '挂起')
  await page.getByText('在途委托').waitFor()
  // Shared by all feeds, so each continues where the last one ended: the first 100 pieces cover 0
  // to 2,000.
  let sent = 0
  const feed = (count: number, size: number, pauseMs: number) => {
    const events = Array.from({ length: count }, () => {
      sent += size
      return { type: 'analysis', content: ANALYSIS.slice(sent - size, sent) }
    })
    return client.control('agent', 'reply', { events, pauseMs })
  }
  const costOfPieces = async () =>
    (await mainThreadCost(page, () => feed(MEASURED_PIECES, PIECE_LENGTH, PIECE_PAUSE_MS))).totalMs
  const atStart = await costOfPieces()
  // One large piece brings the reply to 20,000 characters outside any measurement.
  await feed(1, 18_000, 500)
  const atEnd = await costOfPieces()
  report('CPU per streamed piece at the start of a reply', atStart / MEASURED_PIECES, 'ms')
  report('The same at 20,000 characters, as a ratio', atEnd / atStart, '×', { atMost: 1.5 })
})
