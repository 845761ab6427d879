/*
 * Keeps the chosen chart indicators and their parameters in one reactive object, together with the
 * functions that change them. Each call of useIndicators creates a separate state, and changes
 * replace lists instead of editing them.
 */
import { reactive } from 'vue'
import { DEFAULT_INDICATOR_PARAMS, parseIndicatorParam } from '../chart/indicators/indicator-options'

/** The chosen indicators, in the order of choosing, and their parameters. */
export function useIndicators() {
  // The spread copies only the outer object, so the parameter lists are still those of the
  // defaults and must not be edited in place.
  const indicators = reactive({
    main: ['MA'],
    sub: ['VOL', 'MACD'],
    params: { ...DEFAULT_INDICATOR_PARAMS },
    toggleIndicator,
    setIndicatorParameter,
  })

  function toggleIndicator(name: string, list: 'main' | 'sub'): void {
    const chosen = indicators[list]
    indicators[list] = chosen.includes(name) ? chosen.filter((other) => other !== name) : [...chosen, name]
  }

  /** Rejected text is replaced by the stored value. */
  function setIndicatorParameter(name: string, position: number, field: { value: string }): void {
    // The name must already have parameters, as there is no fallback for an unknown one.
    const values = indicators.params[name]
    const value = parseIndicatorParam(field.value)
    if (value === undefined) field.value = String(values[position])
    else
      indicators.params = {
        ...indicators.params,
        [name]: values.map((old, index) => (index === position ? value : old)),
      }
  }

  return indicators
}

export type Indicators = ReturnType<typeof useIndicators>
