/** Amounts are whole numbers of this many units per Credit, so sums are exact. */
const UNITS_PER_CREDIT = 10_000

export const unitsOf = (amount: number) => Math.round(amount * UNITS_PER_CREDIT)

/** The decimal text that the service sends. */
export const credits = (units: number) => String(units / UNITS_PER_CREDIT)

export const sum = (values: number[]) => values.reduce((total, value) => total + value, 0)

export const SEARCH_PRICE = unitsOf(0.3)
export const FETCH_PRICE = unitsOf(0.1)
/** Per minute. */
export const SANDBOX_RATE = unitsOf(0.2)
export const RESEARCH_RATES = { factor: unitsOf(1.2), strategy: unitsOf(2.5) }

export const DAY_MS = 86_400_000

/** Bills and activity count by the calendar of Shanghai, which has no daylight saving. */
export const billingDay = (time: number) => new Date(time + 8 * 3_600_000).toISOString().slice(0, 10)
