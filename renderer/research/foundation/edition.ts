import { settings } from '@/renderer/utils/settings'

const edition = settings.researchEdition.trim().toLowerCase()

/** The build for the overseas markets: its own server prefix, login page and rules. */
export const isOverseasBuild = edition === 'zwk'

/** "overseas" chooses the same defaults, and nothing else. */
export const hasOverseasDefaults = isOverseasBuild || edition === 'overseas'
