import { asRecordList } from '@/renderer/research/results/records/readers'
import { escapeHtml } from '@/renderer/research/results/records/text'
import { ownEntry } from '@/renderer/utils/values'
import type { CandidateCurve } from '../records/curves'

/** Text lines per column of the tooltip, and the least gap to the pointer and the window's edges. */
const COLUMN_LINES = 24
const GAP_PX = 16

/** The chart's colour parser does not know the blank-separated form. */
export const hslWithCommas = (color: string): string =>
  color.replace(/^hsl\((-?[\d.]+) ([\d.]+%) ([\d.]+%)\)$/, 'hsl($1, $2, $3)')

const escapeTooltipText = (value: unknown): string => escapeHtml(value ?? '')

function pointedPosition(pointed: unknown, categories: readonly string[]): number {
  const items = asRecordList([pointed].flat())
  const candidates = [
    ...items.map(({ axisValue }) => axisValue),
    ...items.map(({ value }) => (Array.isArray(value) ? value[0] : undefined)),
    ...items.map(({ name }) => name),
  ]
  const position: unknown = candidates.find((value) => value !== undefined && value !== null)
  if (typeof position === 'number') return Math.round(position)
  return /^\d+$/.test(String(position)) ? Number(position) : categories.indexOf(String(position))
}

interface TooltipContent {
  curves: readonly CandidateCurve[]
  categories: readonly string[]
  paramsById: Readonly<Record<string, string>>
  formatValue: (value: number) => string
  formatCategory: (category: string) => string
}

/** Lists every candidate's value at the pointed date, best first. The classes are styled in TuningChart.vue. */
export const tuningTooltipFormatter =
  ({ curves, categories, paramsById, formatValue, formatCategory }: TooltipContent) =>
  (pointed: unknown): string => {
    const date = categories[pointedPosition(pointed, categories)]
    const entries = curves
      .flatMap((curve) => {
        const value = curve.points.find((point) => point.date === date)?.value
        return typeof value === 'number' ? [{ curve, value }] : []
      })
      .sort((a, b) => b.value - a.value || a.curve.index - b.curve.index)
    if (entries.length === 0) return ''

    const rows = entries.map(({ curve, value }) => {
      const parameters = escapeTooltipText(ownEntry(paramsById, curve.id)).replaceAll('\n', '<br>')
      return (
        `<div class="entry"><i style="background:${escapeTooltipText(hslWithCommas(curve.color))}"></i>` +
        `<div><b>${escapeTooltipText(curve.label)}</b>${parameters && `<small>${parameters}</small>`}</div>` +
        `<span>${escapeTooltipText(formatValue(value))}</span></div>`
      )
    })
    const entryLines = 2 + (ownEntry(paramsById, entries[0].curve.id) ?? '').split('\n').length
    const layout = `grid-template-rows:repeat(${Math.ceil(COLUMN_LINES / entryLines)},auto)`
    return `<div class="tuning-tooltip"><b>${escapeTooltipText(formatCategory(date))}</b><div class="entries" style="${layout}">${rows.join('')}</div></div>`
  }

/** Beside the pointer and inside the window: the tooltip is often taller than the chart. Relative to the chart. */
export function tooltipPosition([x, y]: number[], [width, height]: number[], chart: DOMRect): [number, number] {
  const fitsRight = chart.left + x + width + 2 * GAP_PX <= window.innerWidth
  const left = Math.max(GAP_PX - chart.left, fitsRight ? x + GAP_PX : x - GAP_PX - width)
  const lowest = window.innerHeight - GAP_PX - height - chart.top
  return [left, Math.max(GAP_PX - chart.top, Math.min(y - height / 2, lowest))]
}
