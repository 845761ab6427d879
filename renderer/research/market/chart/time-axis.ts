import type { AxisTick } from 'klinecharts'

/** The date stands in place of the time where a new day begins. Six ticks of an hourly chart may all be at 11:00. */
export function labelDays(ticks: AxisTick[], timeZone: string): AxisTick[] {
  const days = new Intl.DateTimeFormat('sv-SE', { timeZone })
  let lastDay = ''
  return ticks.map((tick) => {
    const day = days.format(Number(tick.value))
    const isNew = day !== lastDay
    lastDay = day
    return isNew ? { ...tick, text: day } : tick
  })
}
