/*
 * Fills a workspace with sample content. One function writes the instructions and built-in skills,
 * another a small research project with documents and tables in the edition's language, and a
 * third files that are hard to preview. Most binary files are registered as functions that build
 * their bytes on first use, so adding them costs little. The figures come from seeded generators
 * and repeat each time, while dates follow the current day.
 */
import { drawChart } from './chart-image'
import { curve, figuresFor, tradingDates } from './figures'
import type { Edition } from '../editions'
import { translator, type Translate } from '../language'
import { writeSlides, writeWordDocument } from '../workspace/formats/documents'
import { writePdf } from '../workspace/formats/pdf'
import { writeWorkbook, type Cell, type Sheet } from '../workspace/formats/sheets'
import { nameOf } from '../workspace/paths'
import { contentOf, type FileContent, type Workspace } from '../workspace/workspace'
import { agentInstructions, checklist, outlook, skills, skillText, trendReport, trendScript } from './texts'

const TRADE_ROWS = 100_000

/**
 * Runs make once and keeps its result. A result of null or undefined would not be kept and would
 * be made again on the next call.
 */
function lazy<Value>(make: () => Value): () => Value {
  let value: Value | undefined
  return () => (value ??= make())
}

const generated = (make: () => Buffer): FileContent => ({ bytes: lazy(make) })

/**
 * The sheets and the bytes share one cached table, so a reader of the cells never causes the
 * workbook to be written, and both show the same data.
 */
function workbook(make: () => Sheet[]): FileContent {
  const sheets = lazy(make)
  return { sheets, bytes: lazy(() => writeWorkbook(sheets())) }
}

/**
 * Shared by the picture file and the Word documents. Both curves draw from one generator, so
 * swapping them or changing the number of points in the first alters the second.
 */
const equityChart = lazy(() => {
  const roll = figuresFor('equity')
  return drawChart([curve(roll, 0.35), curve(roll, 0.08)])
})

/** What every workspace has, a new one too. */
export function addSystemFiles(workspace: Workspace, t: Translate): void {
  workspace.write('AGENTS.md', agentInstructions(t))
  for (const [folder, description] of Object.entries(skills(t))) {
    // Skills in other folders are samples, not system files; addSampleFiles() writes the daily
    // recap itself.
    if (folder.startsWith('Yune'))
      workspace.write(`Skills/${folder}/SKILL.md`, skillText(t, nameOf(folder), description))
  }
}

export function addSampleFiles(workspace: Workspace, { capabilities, instruments }: Edition): void {
  const t = translator(capabilities.default_locale)
  const steps = checklist(t).map((step) => `- [ ] ${step}\n`)
  // The header has two columns because each instrument is a code and a name. positions() and
  // trades() spread the same pairs into their rows and rely on that too.
  const table = [[t('代码', '代碼', 'Code'), t('名称', '名稱', 'Name')], ...instruments]
  const files: Record<string, string | FileContent> = {
    'Skills/CustomSkills/daily-recap/SKILL.md': skillText(t, 'daily-recap', skills(t)['CustomSkills/daily-recap']),
    'etf-trend/backtest.py': trendScript(t),
    'etf-trend/report.md': trendReport(t),
    'etf-trend/params.json': `${JSON.stringify({ fast: 5, slow: 20, target_vol: 0.12 }, null, 2)}\n`,
    'etf-trend/equity.png': generated(equityChart),
    'knowledge/checklist.md': `# ${t('回测检查清单', '回測檢查清單', 'Backtest checklist')}\n\n${steps.join('')}`,
    'knowledge/outlook.pdf': generated(() => writePdf(outlook(t))),
    'knowledge/outlook.docx': generated(() => writeWordDocument(outlook(t), { table, picture: equityChart() })),
    'knowledge/outlook.pptx': generated(() => writeSlides(outlook(t))),
    'uploads/daily-bars.csv': dailyBars(),
    'uploads/positions.xlsx': workbook(() => [positions(t, instruments), trades(t, instruments, 240)]),
    'uploads/trades.xlsx': workbook(() => [trades(t, instruments, TRADE_ROWS - 1)]),
  }
  for (const [path, content] of Object.entries(files)) workspace.write(path, content)
}

/** Files that a preview must refuse or defuse, and a folder of more than one page. */
export function addAwkwardFiles(workspace: Workspace): void {
  const chapters = outlook(translator('zh-CN'))
  const link = 'javascript:void(window.hostileRan=true)'
  const files: Record<string, string | FileContent> = {
    'locked.pdf': contentOf(writePdf(chapters, { locked: true })),
    'hostile.docx': contentOf(writeWordDocument(chapters, { table: [['<img src=x>']], picture: equityChart(), link })),
    'empty.xlsx': workbook(() => [{ name: 'Sheet1', rows: [] }]),
    'model.bin': contentOf(new Uint8Array([0, 159, 146, 150])),
    [`${'很长的文件名'.repeat(12)} (1) [终稿].md`]: '# 终稿\n',
  }
  // Plain text under a document's extension, so the name promises a format that the content does
  // not have.
  for (const extension of ['pdf', 'docx', 'xlsx', 'parquet']) files[`broken.${extension}`] = 'not a document'
  for (let index = 1; index <= 250; index++) files[`many/note-${index}.md`] = `# ${index}\n`
  for (const [name, content] of Object.entries(files)) workspace.write(`awkward/${name}`, content)
}

function dailyBars(): string {
  const roll = figuresFor('daily-bars')
  let close = 3.9
  const rows = tradingDates(250).map((date) => {
    // Each day opens within 0.4% of the previous close. The bounds for the close lean slightly
    // upwards, which gives the series a gentle rise.
    const open = close * roll(0.996, 1.004)
    close = open * roll(0.986, 1.0155)
    // The high starts from the larger of open and close and the low from the smaller, so a bar
    // always encloses both. The order of the roll calls fixes the figures: one more call would
    // change all that follow.
    const prices = [open, Math.max(open, close) * roll(1, 1.008), Math.min(open, close) * roll(0.992, 1), close]
    return [date, ...prices.map((price) => price.toFixed(3)), Math.round(roll(4e6, 2e7))].join(',')
  })
  return `date,open,high,low,close,volume\n${rows.join('\n')}\n`
}

function positions(t: Translate, instruments: string[][]): Sheet {
  const roll = figuresFor('positions')
  const header = t('代码,名称,数量,成本价,备注', '代碼,名稱,數量,成本價,備註', 'Code,Name,Quantity,Cost,Note').split(
    ',',
  )
  // Quantities are whole lots of 100, from 2,000 to 90,000. Every second row has null for its
  // note, which leaves gaps in that column.
  const rows = instruments.map((instrument, index): Cell[] => [
    ...instrument,
    Math.round(roll(20, 900)) * 100,
    Number(roll(1, 7).toFixed(3)),
    index % 2 === 0 ? t('核心仓位', '核心倉位', 'Core') : null,
  ])
  return { name: t('持仓', '持倉', 'Positions'), rows: [header, ...rows] }
}

function trades(t: Translate, instruments: string[][], count: number): Sheet {
  const roll = figuresFor('trades')
  const dates = tradingDates(250)
  const header = t(
    '日期,代码,名称,方向,数量,价格',
    '日期,代碼,名稱,方向,數量,價格',
    'Date,Code,Name,Side,Quantity,Price',
  )
  const rows = Array.from({ length: count }, (_, index): Cell[] => [
    dates[Math.floor((index / count) * dates.length)],
    ...instruments[index % instruments.length],
    roll(0, 1) < 0.5 ? t('买入', '買入', 'Buy') : t('卖出', '賣出', 'Sell'),
    Math.round(roll(1, 200)) * 100,
    Number((2 + (index % instruments.length) + roll(-0.3, 0.3)).toFixed(3)),
  ])
  return { name: t('成交', '成交', 'Trades'), rows: [header.split(','), ...rows] }
}
