import { contentSecurityPolicy } from './content-policy'
import { portsFrom, type Ports } from './ports'

/** URLs and switches that differ between builds. Main process and pages read the same values. */
export interface ClientSettings {
  ports: Ports
  /** The product web site, base of "/velkoApi" and of the research service. */
  siteOrigin: string
  accountServiceOrigin: string
  objectStorageBaseUrl: string
  /** URL of the hosted analytics script; empty = no script is loaded. */
  analyticsScript: string
  analyticsSiteId: string
  analyticsHostname: string
  /** Edition of the research side: "corvane" (domestic) or "zwk" (overseas). */
  researchEdition: string
  /** STOMP feed of domestic quotes: a "wss:" URL with the path "/ws-native". */
  domesticQuoteFeedUrl: string
  /** STOMP feed of overseas quotes: a "wss:" URL; empty = overseas quotes are not live. */
  overseasQuoteFeedUrl: string
  researchAccountApiBase: string
  overseasAccountApiBase: string
  loginUrl: string
  overseasLoginUrl: string
  /** The return target of the web site's login page: an opaque token of 43 characters, passed on unchanged. */
  loginRedirectToken: string
  /** The official live trading CLI as the package manager names it; empty = the copied guide names none. */
  liveCliPackage: string
}

type Environment = Record<string, string | undefined>

export function settingsFrom(env: Environment): ClientSettings {
  const ports = portsFrom(env)
  const origin = (name: string, otherwise: string) => (env[name]?.trim() || otherwise).replace(/\/$/, '')
  const text = (name: string) => env[name]?.trim() ?? ''
  return {
    ports,
    siteOrigin: origin('SITE_ORIGIN', `http://127.0.0.1:${ports.site}`),
    accountServiceOrigin: origin('ACCOUNT_SERVICE_ORIGIN', `http://127.0.0.1:${ports.account}`),
    objectStorageBaseUrl: origin('OBJECT_STORAGE_BASE_URL', `http://127.0.0.1:${ports.storage}`),
    analyticsScript: text('ANALYTICS_SCRIPT'),
    analyticsSiteId: text('ANALYTICS_SITE_ID'),
    analyticsHostname: text('ANALYTICS_HOSTNAME') || 'corvane',
    researchEdition: text('YUNE_EDITION') || 'corvane',
    domesticQuoteFeedUrl: text('DOMESTIC_QUOTE_FEED_URL') || `wss://127.0.0.1:${ports.quotes}/ws-native`,
    overseasQuoteFeedUrl: text('OVERSEAS_QUOTE_FEED_URL'),
    researchAccountApiBase: text('YUNE_ACCOUNT_API_BASE'),
    overseasAccountApiBase: text('ZWK_ACCOUNT_API_BASE'),
    loginUrl: text('VELKO_LOGIN_URL'),
    overseasLoginUrl: text('ZWK_LOGIN_URL'),
    loginRedirectToken: text('LOGIN_REDIRECT_TOKEN') || 'Y29ydmFuZS1yZXNlYXJjaC1yZXR1cm4tYWRkcmVzcy0',
    liveCliPackage: text('LIVE_CLI_PACKAGE'),
  }
}

/** A build carries its edition, as a package does. An unpackaged run takes only the rest from its environment. */
export function settingsOfRun(built: ClientSettings, env: Environment): ClientSettings {
  const { researchEdition, researchAccountApiBase, overseasAccountApiBase } = built
  return { ...settingsFrom(env), researchEdition, researchAccountApiBase, overseasAccountApiBase }
}

/**
 * Pages get the settings from "settings.js", a classic script beside their entry page: the build writes it for the
 * packaged client, the page server serves it in development and tests.
 */
export const SETTINGS_SCRIPT = 'settings.js'
const SETTINGS_GLOBAL = 'corvaneSettings'

/** Runs before any other script of a page. It also sets the page's policy, which depends on the settings. */
export function settingsScript(page: { settings: ClientSettings; buildInfo: BuildInfo }): string {
  const json = (value: unknown) => JSON.stringify(value).replace(/</g, '\\u003c')
  const policy = { httpEquiv: 'Content-Security-Policy', content: contentSecurityPolicy(page.settings) }
  return `globalThis.${SETTINGS_GLOBAL} = ${json(page)}
document.head.append(Object.assign(document.createElement('meta'), ${json(policy)}))
`
}

export interface BuildInfo {
  /** When it was built, in China's time: "YYYY-MM-DD HH:MM:SS". */
  buildId: string
  updatesEnabled: boolean
}
