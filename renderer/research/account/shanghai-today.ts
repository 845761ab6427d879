import { formatUtc8DateTime } from '@/renderer/research/foundation/formats'

/** The service counts days in Asia/Shanghai, which is UTC+8 all year. */
export const shanghaiToday = (): string => formatUtc8DateTime(Date.now()).slice(0, 10)
