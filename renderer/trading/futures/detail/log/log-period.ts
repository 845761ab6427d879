/** Each bound is "YYYY-MM-DD HH:mm:ss", or null when it is open. */
export interface LogPeriod {
  startTime: string | null
  endTime: string | null
}
