import { DEFAULT_PORTS } from '@/common/ports'
import { settingsFrom } from '@/common/settings'

// A client may be running on this machine: its services must not answer the tests. Browsers refuse port 1.
const names = Object.keys(DEFAULT_PORTS)
globalThis.corvaneSettings = {
  settings: settingsFrom(Object.fromEntries(names.map((name) => [`CORVANE_${name.toUpperCase()}_PORT`, '1']))),
  buildInfo: { buildId: '1970-01-01 00:00:00', updatesEnabled: true },
}
