import { settings } from '@/renderer/utils/settings'

const edition = settings.researchEdition.trim().toLowerCase()

/** The build for the domestic markets, which refuses the service of another edition. */
export const isDomesticBuild = edition === 'corvane'

/** The build for the overseas markets, with its own server prefix and login page. */
export const isOverseasBuild = edition === 'zwk'

/** Defaults and market colours are the overseas ones for "overseas", too; server and login page are not. */
export const isOverseasEdition = (): boolean => isOverseasBuild || edition === 'overseas'
