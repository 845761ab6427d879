import { asRecordList, lookUp } from '@/renderer/research/results/records/readers'
import { escapeHtml } from '@/renderer/research/results/records/text'
import type { CandidateCurve } from '../records/curves'

/** The chart's colour parser does not know the blank-separated form. */
export const hslWithCommas = (color: string): string =>
  color.replace(/^hsl\((-?[\d.]+) ([\d.]+%) ([\d.]+%)\)$/, 'hsl($1, $2, $3)')

export const escapeTooltipText = (value: unknown): string => escapeHtml(value ?? '')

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
      const parameters = escapeTooltipText(lookUp(paramsById, curve.id)).replaceAll('\n', '<br>')
      return (
        `<div class="entry"><i style="background:${escapeTooltipText(hslWithCommas(curve.color))}"></i>` +
        `<div><b>${escapeTooltipText(curve.label)}</b>${parameters && `<small>${parameters}</small>`}</div>` +
        `<span>${escapeTooltipText(formatValue(value))}</span></div>`
      )
    })
    return `<div class="tuning-tooltip"><b>${escapeTooltipText(formatCategory(date))}</b><div class="entries">${rows.join('')}</div></div>`
  }
