import { settingsFrom, type BuildInfo, type ClientSettings } from '@/common/settings'

/** Component tests run without the client and get the defaults. */
const given = globalThis.corvaneSettings

export const settings: ClientSettings = given?.settings ?? settingsFrom({})
export const buildInfo: BuildInfo = given?.buildInfo ?? { buildId: '1970-01-01 00:00:00', updatesEnabled: true }
