const timeOf = (text: string | null | undefined) => (text ? new Date(text).getTime() : NaN)

/** The time left, as "1h2m5s"; "--" without a deadline. */
export function countdown(deadline: string | null | undefined, now: number): string {
  const end = timeOf(deadline)
  if (Number.isNaN(end)) return '--'
  const left = Math.max(0, Math.floor((end - now) / 1000))
  const [hours, minutes, seconds] = [Math.floor(left / 3600), Math.floor((left % 3600) / 60), left % 60]
  const start = `${hours ? `${hours}h` : ''}${minutes ? `${minutes}m` : ''}`
  return seconds || !start ? `${start}${seconds}s` : start
}

/** A group without a readable deadline never expires here. */
export const isExpired = (deadline: string | null | undefined, now: number) => timeOf(deadline) <= now

/** When the signal came, in local time. */
export function signalTime(createdAt: string | null | undefined): string {
  if (!createdAt) return '--'
  const time = new Date(createdAt)
  return Number.isNaN(time.getTime()) ? createdAt : time.toLocaleString('zh-CN', { hourCycle: 'h23' })
}
