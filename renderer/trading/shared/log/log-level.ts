/**
 * Turns a numeric log level into a label and a CSS colour variable for display.
 */
export interface LogLevel {
  name: string
  color: string
}

/** The numbers are not in order of severity. */
const LEVELS: Record<number, LogLevel> = {
  1: { name: 'INFO', color: 'var(--log-info)' },
  2: { name: 'WARN', color: 'var(--log-warn)' },
  3: { name: 'DEBUG', color: 'var(--log-debug)' },
  4: { name: 'ERROR', color: 'var(--log-error)' },
}

/**
 * Accepts "3" as well as 3; an unlisted level falls back to UNKNOWN.
 */
export const logLevel = (level: number | string): LogLevel =>
  LEVELS[Number(level)] ?? { name: 'UNKNOWN', color: 'var(--log-unknown)' }
