import { shallowReactive } from 'vue'
import { loginSignal } from '@/renderer/shell/auth/login-signal'

/**
 * One record for each key, until the user signs out. What a panel has started is kept here, because it goes on when the
 * panel closes.
 */
export function createLoginRecords<Fields extends object>(create: () => Fields): (key: string) => Fields {
  const records = new Map<string, Fields>()
  return (key) => {
    const record = records.get(key) ?? shallowReactive(create())
    if (!records.has(key)) loginSignal().addEventListener('abort', () => records.delete(key), { once: true })
    records.set(key, record)
    return record
  }
}
