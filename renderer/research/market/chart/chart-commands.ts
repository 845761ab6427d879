/*
 * Turns the page's chart actions into calls on the chart library and keeps one piece of state, the
 * id of the selected drawing. The callbacks of each drawing set and clear that id, and the page
 * hears of it through onSelection. Indicator actions look up template and pane through
 * locateIndicator, as addIndicator does, so that a removal or override finds what was added.
 */
import type { Chart, Overlay, OverlayEvent } from 'klinecharts'
import { pricePrecisionOf, type ChartAction, type ChartInputs } from './chart-inputs'
import { addIndicator, locateIndicator } from './indicators/apply-indicators'
import { DEFAULT_INDICATOR_PARAMS, wholeBarCounts } from './indicators/indicator-options'

/** These would be empty boxes without a text, so they show the price at which they were placed. */
const TEXT_OVERLAYS = ['simpleAnnotation', 'simpleTag']

/** Returns the function that carries out a command on this chart. It keeps track of the selected drawing. */
export function createChartCommands(chart: Chart, inputs: ChartInputs, onSelection: (selected: boolean) => void) {
  let selectedId: string | undefined

  function select(id?: string): void {
    selectedId = id
    onSelection(id !== undefined)
  }

  // A late event from another drawing must not clear the selection: if B is selected before A
  // reports its deselection, the ids differ and B stays selected.
  function release({ overlay }: OverlayEvent<unknown>): void {
    if (overlay.id === selectedId) select()
  }

  function startDrawing(name: string): void {
    // Before the first point is placed there is no value, and the text is empty.
    const priceText = ({ points }: Overlay) => points[0]?.value?.toFixed(pricePrecisionOf(inputs.market)) ?? ''
    chart.createOverlay({
      name,
      ...(TEXT_OVERLAYS.includes(name) && { extendData: priceText, needDefaultPointFigure: true }),
      onSelected: ({ overlay }) => select(overlay.id),
      onDeselected: release,
      onRemoved: release,
    })
  }

  return function dispatchChartAction(action: ChartAction): void {
    switch (action.type) {
      case 'indicator':
        if (action.remove) chart.removeIndicator(locateIndicator(action.name, action.main, inputs))
        else addIndicator(chart, action.name, action.main, DEFAULT_INDICATOR_PARAMS[action.name], inputs)
        return
      case 'indicator-params':
        chart.overrideIndicator({
          ...locateIndicator(action.name, action.main, inputs),
          calcParams: wholeBarCounts(action.name, action.values),
        })
        return
      case 'overlay':
        return startDrawing(action.name)
      case 'clear-selected':
        // The id limits the removal to one drawing; the call without a filter, under 'clear',
        // removes them all.
        if (selectedId !== undefined) chart.removeOverlay({ id: selectedId })
        return select()
      case 'clear':
        chart.removeOverlay()
        return select()
    }
  }
}
