/*
 * Keeps what a calendar popup shows: the mode, the focused day and the viewed month, from which
 * the cells, months and years are computed. A change of the value, of today or of a bound resets
 * all three through start. Paging changes the viewed month alone, while an arrow key moves the
 * focus and the view together. Nothing here reports a choice; the caller gets the new day from
 * step and works with the props it passed in.
 */
import { computed, ref, watch } from 'vue'
import {
  calendarMonthCells,
  clampDateValue,
  clampYear,
  FIRST_YEAR,
  formatDateValue,
  isCalendarYear,
  isPeriodOpen,
  LAST_YEAR,
  parseDateValue,
  shiftDays,
  shiftMonth,
} from './date-values'

export interface CalendarProps {
  value: string
  today: string
  min?: string
  max?: string
}

const ARROW_DAYS: Record<string, number> = { ArrowLeft: -1, ArrowRight: 1, ArrowUp: -7, ArrowDown: 7 }

/** The calendar's view state, independent of its markup. */
export function useCalendarView(props: CalendarProps) {
  const mode = ref<'days' | 'months' | 'years'>('days')
  /** The day with the keyboard focus; its month is the viewed one unless the user has paged away. */
  const focusedDate = ref('')
  // A placeholder that the immediate watcher below replaces before anything is computed from it.
  const viewed = ref({ year: 0, month: 0 })

  function start(): void {
    mode.value = 'days'
    focusedDate.value = clampDateValue(parseDateValue(props.value) ? props.value : props.today, props.min, props.max)
    // A bound that is not a date can end up as the focused text, so the month then comes from
    // today. Today itself must be a valid date, or this line throws.
    const { year, month } = parseDateValue(focusedDate.value) ?? parseDateValue(props.today)!
    viewed.value = { year, month }
  }
  // It has to run at once, since the cells need a real month.
  watch(() => [props.value, props.today, props.min, props.max], start, { immediate: true })

  const cells = computed(() => calendarMonthCells(viewed.value.year, viewed.value.month, props.min, props.max))
  /** The one day that Tab reaches. */
  const tabStop = computed(() => {
    // After paging, the focused day may not be in the viewed month. The first open day then takes
    // its place, so the grid stays reachable by Tab; with no open day there is no tab stop.
    const open = cells.value.filter((cell) => cell.inMonth && !cell.disabled)
    return (open.find(({ date }) => date === focusedDate.value) ?? open[0])?.date
  })

  const decade = computed(() => Math.floor(viewed.value.year / 10) * 10)
  const value = computed(() => parseDateValue(props.value))
  const years = computed(() =>
    Array.from({ length: 10 }, (_, at) => decade.value + at)
      .filter(isCalendarYear)
      .map((year) => ({
        year,
        disabled: !isPeriodOpen(formatDateValue(year, 1, 1), formatDateValue(year, 12, 31), props.min, props.max),
        viewed: year === viewed.value.year,
        selected: year === value.value?.year,
      })),
  )
  const months = computed(() => {
    const { year } = viewed.value
    // Day 31 serves as the end of each month, because isPeriodOpen compares text and "2024-02-31"
    // still sorts after all of February and before March.
    return Array.from({ length: 12 }, (_, at) => at + 1).map((month) => ({
      month,
      disabled: !isPeriodOpen(formatDateValue(year, month, 1), formatDateValue(year, month, 31), props.min, props.max),
      viewed: month === viewed.value.month,
      selected: year === value.value?.year && month === value.value.month,
    }))
  })

  function moveYears(by: number): void {
    // Stops at the limit instead of refusing: ten years back from 105 gives 100. The month stays
    // the same.
    viewed.value = { ...viewed.value, year: clampYear(viewed.value.year + by) }
  }

  function moveMonth(by: number): void {
    const next = shiftMonth(viewed.value.year, viewed.value.month, by)
    // A step past the first or last year is dropped, so December 9999 stays in view.
    if (isCalendarYear(next.year)) viewed.value = next
  }

  /** Moves by an arrow key and brings the new day into view; undefined at the calendar's limits. */
  function step(from: string, key: string): string | undefined {
    const target = shiftDays(from, ARROW_DAYS[key])
    const date = parseDateValue(target)
    // Parsing rejects a day beyond the calendar, and a period of a single day tests the bounds.
    // Focus and view are still untouched at this point, so a refused key changes nothing.
    if (!target || !date || !isPeriodOpen(target, target, props.min, props.max)) return undefined
    focusedDate.value = target
    viewed.value = { year: date.year, month: date.month }
    return target
  }

  return {
    mode,
    viewed,
    cells,
    tabStop,
    decade,
    years,
    months,
    moveYears,
    moveMonth,
    step,
    isArrow: (key: string) => key in ARROW_DAYS,
    isFirstYear: computed(() => viewed.value.year <= FIRST_YEAR),
    isLastYear: computed(() => viewed.value.year >= LAST_YEAR),
    isTodayOpen: computed(() => isPeriodOpen(props.today, props.today, props.min, props.max)),
  }
}
