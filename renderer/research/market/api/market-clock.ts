import { measureAge } from '@/renderer/utils/steady-now'

const HEADER_STEP_MS = 1000

/** What the computer's clock lacks to the market's. */
let offset = 0

/** Judge the age of quotes by this clock: a computer that is some seconds off would take live ones for old or future. */
export const marketNow = (): number => Date.now() + offset

/** Call it before a request. The returned function sets the clock by the response, if that tells its time. */
export function timeRequest(): (response: Response) => void {
  const age = measureAge()
  return ({ headers }) => {
    const told = Date.parse(headers.get('Date') ?? '')
    if (Number.isNaN(told)) return
    // The time was told somewhere in this span, so a response that was long on its way changes little or nothing.
    const span = age() + HEADER_STEP_MS
    const least = told - Date.now()
    offset = Math.min(Math.max(offset, least), least + span)
  }
}
