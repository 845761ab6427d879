/*
 * Builds the HTML of the chart's tooltip and works out where to put it. `tuningTooltipFormatter`
 * prepares the parameter texts once and returns a function that turns what the pointer hits into a
 * position, a date and a ranked list of candidates. Since the result is inserted as HTML, texts
 * from outside go through `escapeTooltipText`. `tooltipPosition` is independent of that and uses
 * only sizes and coordinates.
 */
import { asRecordList } from '@/renderer/research/results/records/readers'
import { escapeHtml } from '@/common/html'
import { ownEntry } from '@/renderer/utils/values'
import type { CandidateCurve } from '../records/curves'

/** More would hide the chart. The table below it lists them all. */
const MOST_ENTRIES = 10
/** The least gap to the pointer and the window's edges. */
const GAP_PX = 16

/** The chart's colour parser does not know the blank-separated form. */
export const hslWithCommas = (color: string): string =>
  color.replace(/^hsl\((-?[\d.]+) ([\d.]+%) ([\d.]+%)\)$/, 'hsl($1, $2, $3)')

const escapeTooltipText = (value: unknown): string => escapeHtml(value ?? '')

function pointedPosition(pointed: unknown, categories: readonly string[]): number {
  const items = asRecordList([pointed].flat())
  // The order is the priority: an axis value of any item wins over a data point's x, and that over
  // a name.
  const candidates = [
    ...items.map(({ axisValue }) => axisValue),
    ...items.map(({ value }) => (Array.isArray(value) ? value[0] : undefined)),
    ...items.map(({ name }) => name),
  ]
  const position: unknown = candidates.find((value) => value !== undefined && value !== null)
  if (typeof position === 'number') return Math.round(position)
  // A text of digits only is a position, while `2024-01-05` is looked up as a category. An unknown
  // one gives -1, which has no date and so ends in an empty tooltip.
  return /^\d+$/.test(String(position)) ? Number(position) : categories.indexOf(String(position))
}

/** One line for each candidate, without the parameters that all of them share. */
function differingParameters(curves: readonly CandidateCurve[], paramsById: Readonly<Record<string, string>>) {
  const linesOf = ({ id }: CandidateCurve) => (ownEntry(paramsById, id) ?? '').split('\n')
  const isShared = (line: string) => curves.every((curve) => linesOf(curve).includes(line))
  // A single curve shares nothing by definition; otherwise all of its parameters would count as
  // shared and vanish.
  const shared = new Set(curves.length > 1 ? linesOf(curves[0]).filter(isShared) : [])
  return new Map(
    curves.map((curve) => [
      curve,
      linesOf(curve)
        .filter((line) => !shared.has(line))
        .join(' · '),
    ]),
  )
}

interface TooltipContent {
  curves: readonly CandidateCurve[]
  categories: readonly string[]
  paramsById: Readonly<Record<string, string>>
  formatValue: (value: number) => string
  formatCategory: (category: string) => string
}

/** Lists the candidates' values at the pointed date, best first. The classes are styled in TuningChart.vue. */
export function tuningTooltipFormatter({
  curves,
  categories,
  paramsById,
  formatValue,
  formatCategory,
}: TooltipContent) {
  // Done here and not on each pointer move, because it compares every curve's lines. The map is
  // keyed by the curve objects themselves.
  const parameters = differingParameters(curves, paramsById)
  return (pointed: unknown): string => {
    const date = categories[pointedPosition(pointed, categories)]
    const entries = curves
      .flatMap((curve) => {
        const value = curve.points.find((point) => point.date === date)?.value
        // Tests the type, so that a return of 0 is still listed.
        return typeof value === 'number' ? [{ curve, value }] : []
      })
      .sort((a, b) => b.value - a.value || a.curve.index - b.curve.index)
    // Also the case at position 0, as the origin's label is no point's date.
    if (entries.length === 0) return ''

    const rows = entries
      .slice(0, MOST_ENTRIES)
      .map(
        ({ curve, value }) =>
          `<i style="background:${escapeTooltipText(hslWithCommas(curve.color))}"></i>` +
          `<b>#${curve.index + 1}${curve.baseline ? ' 基线' : ''}</b>` +
          `<small>${escapeTooltipText(parameters.get(curve))}</small>` +
          `<span>${escapeTooltipText(formatValue(value))}</span>`,
      )
    const left = entries.length - rows.length
    const more = left > 0 ? `<p>另有 ${left} 组</p>` : ''
    return `<div class="tuning-tooltip"><b>${escapeTooltipText(formatCategory(date))}</b><div class="entries">${rows.join('')}</div>${more}</div>`
  }
}

/** Beside the pointer and inside the window. Relative to the chart. */
export function tooltipPosition([x, y]: number[], [width, height]: number[], chart: DOMRect): [number, number] {
  // One gap goes to the pointer and one to the window's edge. With the chart at 100, x 500 and
  // width 200, the sum is 832; in a window 800 wide the tooltip flips to the left, at 284.
  const fitsRight = chart.left + x + width + 2 * GAP_PX <= window.innerWidth
  const left = Math.max(GAP_PX - chart.left, fitsRight ? x + GAP_PX : x - GAP_PX - width)
  const lowest = window.innerHeight - GAP_PX - height - chart.top
  // The upper limit is applied last, so a tooltip taller than the window keeps its top visible.
  return [left, Math.max(GAP_PX - chart.top, Math.min(y - height / 2, lowest))]
}
