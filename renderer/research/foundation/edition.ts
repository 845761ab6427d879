import { settings } from '@/renderer/utils/settings'

const edition = settings.researchEdition.trim().toLowerCase()

/** The domestic build, which rejects a service of another edition. */
export const isDomesticBuild = edition === 'corvane'

/** The build for the overseas markets, with its own server prefix and login page. */
export const isOverseasBuild = edition === 'zwk'

/** "overseas" also gets the overseas defaults and market colours, but not the server prefix and login page. */
export const isOverseasEdition = (): boolean => isOverseasBuild || edition === 'overseas'
