import { settings } from '@/renderer/utils/settings'

const edition = settings.researchEdition.trim().toLowerCase()

/** The build for the domestic markets, which refuses the service of another edition. */
export const isDomesticBuild = edition === 'corvane'

/** The build for the overseas markets, with its own server prefix and login page. */
export const isOverseasBuild = edition === 'zwk'

/** "overseas" chooses the same defaults, and nothing else. */
export const hasOverseasDefaults = isOverseasBuild || edition === 'overseas'
