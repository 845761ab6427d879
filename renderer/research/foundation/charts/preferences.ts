import { useEventListener } from '@vueuse/core'
import { onMounted, shallowRef, type Ref } from 'vue'
import { parseCssColor } from './css-color'
import { isSameValue } from './use-stable'

/** The font and theme of the research root. A colour is empty when it is unset or unreadable. */
export interface ChartPreferences {
  fontFamily: string
  fontSizePx: number
  fontScale: number
  foreground: string
  mutedForeground: string
  card: string
  border: string
}

export function readChartPreferences(): ChartPreferences {
  const style =
    typeof document === 'undefined'
      ? undefined
      : getComputedStyle(document.querySelector('.yune-next-root') ?? document.documentElement)
  const color = (name: string) => parseCssColor(style?.getPropertyValue(name) ?? '')
  const size = Number.parseFloat(style?.fontSize ?? '')
  const fontSizePx = size > 0 ? size : 16
  return {
    fontFamily: style?.fontFamily || 'sans-serif',
    fontSizePx,
    fontScale: fontSizePx / 16,
    foreground: color('--foreground'),
    mutedForeground: color('--muted-foreground'),
    card: color('--card'),
    border: color('--border'),
  }
}

/** Follows the theme and the font size. The record is only replaced when something in it has changed. */
export function useChartPreferences(): Readonly<Ref<ChartPreferences>> {
  const preferences = shallowRef(readChartPreferences())
  function refresh() {
    const current = readChartPreferences()
    if (!isSameValue(current, preferences.value)) preferences.value = current
  }
  onMounted(refresh)
  useEventListener(window, ['yune-font-size-change', 'yune-theme-change', 'storage'], refresh)
  return preferences
}
