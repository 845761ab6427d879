/*
 * Turns a sandbox's configuration, metrics and storage into the translated rows of a resource
 * table. Small formatters come first and map null to a dash, the note builders wrap their results
 * in sentences, and resourceRows puts the rows together. The texts are built on each call, in the
 * language that holds at that moment. sampleTimeText stands apart and words the time of the last
 * metrics sample.
 */
import { formatServerDateTime, plural } from '@/renderer/research/foundation/formats'
import { t, useI18n } from '@/renderer/research/foundation/i18n'
import type { SandboxInfo } from '@/renderer/research/foundation/sandbox/sandbox-info'

const MIB = 1024 ** 2
const GIB = 1024 ** 3
const STORAGE_UNITS = ['B', 'KiB', 'MiB', 'GiB', 'TiB', 'PiB']

export interface ResourceRow {
  name: string
  value: string
  note?: string
}

/**
 * Drops a zero decimal: 40 gives "40", 12.345 gives "12.3".
 */
const oneDecimal = (value: number) => value.toFixed(1).replace(/\.0$/, '')
/**
 * The default turns undefined into null, so absent metrics show the dash as well.
 */
const percentage = (value: number | null = null) => (value === null ? '—' : `${oneDecimal(value)}%`)
const dateTime = (time: string | null | undefined) =>
  formatServerDateTime(time, useI18n().locale.value, { dateStyle: 'medium', timeStyle: 'medium' })

/**
 * The unit is chosen before rounding, so one byte less than 1 GiB reads "1024 MiB" and not "1
 * GiB".
 */
function memorySize(bytes: number | null): string {
  if (bytes === null) return '—'
  return bytes < GIB ? `${(bytes / MIB).toFixed(0)} MiB` : `${oneDecimal(bytes / GIB)} GiB`
}

function storageSize(bytes: number | null): string {
  if (bytes === null) return '—'
  // Finds the largest unit that is not above the size: 1536 bytes reach 1024 but not 1024 ** 2, so
  // power is 1 and the text "1.5 KiB". The test for index 0 makes zero bytes match too; without it
  // the result would be -1. Sizes beyond the last unit stay in PiB.
  const power = STORAGE_UNITS.findLastIndex((_, at) => at === 0 || 1024 ** at <= bytes)
  return `${oneDecimal(bytes / 1024 ** power)} ${STORAGE_UNITS[power]}`
}

const coresText = (count: number | null) =>
  count === null ? '—' : t(`${count}核`, `${count} 核心`, `${count} ${plural(count, 'core')}`)

/**
 * An unknown quota has a sentence of its own, since the other one would name a dash as the quota.
 */
function cpuNote(count: number | null): string {
  const cores = coresText(count)
  return count === null
    ? t(
        'CPU 使用率按配额归一；控制面 CPU 配额未知。',
        'CPU 使用率依配額正規化；控制平面 CPU 配額未知。',
        'CPU usage is normalized against the allocation; the control plane CPU quota is unknown.',
      )
    : t(
        `CPU 使用率按控制面配置的 ${cores} 配额归一。`,
        `CPU 使用率依控制平面設定的 ${cores} 配額正規化。`,
        `CPU usage is normalized against the control plane quota of ${cores}.`,
      )
}

function memoryNote(metrics: SandboxInfo['metrics']): string {
  if (!metrics) {
    return t(
      '实际使用 / 指标上限（cgroup）：— / —。内存指标暂不可用；可查看后端提供的 cgroup 实际使用量与指标上限。',
      '實際使用量 / 指標上限（cgroup）：— / —。記憶體指標暫時無法使用；可查看後端提供的 cgroup 實際使用量與指標上限。',
      'Actual usage / metric limit (cgroup): — / —. Memory metrics are unavailable; the backend cgroup usage and metric limit may still be available.',
    )
  }
  // Each value is formatted separately, so one unknown figure shows a dash while the other keeps
  // its number.
  const [used, limit] = [metrics.memory_used_bytes, metrics.memory_limit_bytes].map(memorySize)
  return t(
    `实际使用 / 指标上限（cgroup）：${used} / ${limit}。`,
    `實際使用量 / 指標上限（cgroup）：${used} / ${limit}。`,
    `Actual usage / metric limit (cgroup): ${used} / ${limit}.`,
  )
}

function storageRow(storage: SandboxInfo['storage']): ResourceRow {
  const name = t('存储', '儲存空間', 'Storage')
  const scope = t(
    '统计完整用户 HOME 目录，按逻辑字节计，包含隐藏文件；不含共享挂载与临时盘。',
    '統計完整使用者 HOME 目錄，依邏輯位元組計算，包含隱藏檔案；不含共用掛載與暫存磁碟。',
    'Counts the full user HOME directory in logical bytes, including hidden files; shared mounts and temporary disks are excluded.',
  )
  // Absent storage and the state "unavailable" read the same. Returning here lets the code below
  // rely on a storage object.
  if (!storage || storage.state === 'unavailable') {
    const unavailable = t('存储用量暂不可用。', '儲存用量暫時無法使用。', 'Storage usage is unavailable.')
    return { name, value: '—', note: `${unavailable} ${scope}` }
  }
  const isStale = storage.state === 'stale'
  const time = dateTime(storage.sampled_at)
  const size = storageSize(storage.used_bytes) + (isStale ? t('（已过期）', '（已過期）', ' (stale)') : '')
  // Parts that do not apply are false or empty and are filtered out before joining, so they leave
  // no double spaces.
  const notes = [
    scope,
    isStale && t('数据已过期。', '資料已過期。', 'The data is stale.'),
    time && t(`最近统计时间：${time}。`, `最近統計時間：${time}。`, `Last sampled: ${time}.`),
  ]
  // While the service is calculating, the size is withheld, but the note keeps the scope and any
  // sample time.
  const value = storage.state === 'calculating' ? t('计算中…', '計算中…', 'Calculating…') : size
  return { name, value, note: notes.filter(Boolean).join(' ') }
}

export const resourceRows = ({ configuration, metrics, storage }: SandboxInfo): ResourceRow[] => [
  {
    name: t('配置', '配置', 'Configuration'),
    value: `${coresText(configuration.cpu_cores)} / ${memorySize(configuration.memory_bytes)}`,
  },
  { name: 'CPU', value: percentage(metrics?.cpu_percent), note: cpuNote(configuration.cpu_cores) },
  { name: t('内存', '記憶體', 'Memory'), value: percentage(metrics?.memory_percent), note: memoryNote(metrics) },
  storageRow(storage),
]

export function sampleTimeText(sampledAt: string | null | undefined): string {
  const time = dateTime(sampledAt)
  return time
    ? t(`最近指标采样：${time}`, `最近指標取樣：${time}`, `Last metrics sample: ${time}`)
    : t('指标采样时间未知。', '指標取樣時間未知。', 'Metrics sample time is unknown.')
}
