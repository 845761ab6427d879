/** The numbers do not follow the severity. */
const LEVELS: Record<number, { name: string; color: string }> = {
  1: { name: 'INFO', color: 'var(--log-info)' },
  2: { name: 'WARN', color: 'var(--log-warn)' },
  3: { name: 'DEBUG', color: 'var(--log-debug)' },
  4: { name: 'ERROR', color: 'var(--log-error)' },
}

export const logLevel = (level: number | string) =>
  LEVELS[Number(level)] ?? { name: 'UNKNOWN', color: 'var(--log-unknown)' }
