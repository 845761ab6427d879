import type { ClientSettings } from './settings'

/** Origins of the services that pages call over HTTP. */
export function serviceOrigins(settings: ClientSettings): string[] {
  return originsOf([
    `http://127.0.0.1:${settings.ports.backend}`,
    `http://127.0.0.1:${settings.ports.agent}`,
    settings.siteOrigin,
    settings.accountServiceOrigin,
    settings.objectStorageBaseUrl,
    settings.researchAccountApiBase,
    settings.overseasAccountApiBase,
  ])
}

/** The Content-Security-Policy of every page; windows that a page opens and its "blob:" documents inherit it. */
export function contentSecurityPolicy(settings: ClientSettings): string {
  const services = serviceOrigins(settings)
  const feeds = originsOf([settings.domesticQuoteFeedUrl, settings.overseasQuoteFeedUrl])
  const analytics = originsOf([settings.analyticsScript])
  const inMemory = ['blob:', 'data:']
  const directives = {
    'default-src': ["'none'"],
    // PDF.js decodes images with WebAssembly.
    'script-src': ["'self'", "'wasm-unsafe-eval'", ...analytics],
    // PDF.js wraps its worker in a "blob:" script when the page comes from a file.
    'worker-src': ["'self'", 'blob:'],
    'connect-src': ["'self'", ...inMemory, ...services, ...feeds, ...analytics],
    // Editors, charts, the grid and exported reports bring their own style elements.
    'style-src': ["'self'", "'unsafe-inline'"],
    // Avatars and the pictures in notices lie on hosts that no setting names.
    'img-src': ["'self'", ...inMemory, 'https:', ...services],
    'font-src': ["'self'", ...inMemory],
    'media-src': ["'self'", ...inMemory],
    'object-src': ["'none'"],
    'frame-src': ["'none'"],
    'base-uri': ["'none'"],
    'form-action': ["'none'"],
  }
  return Object.entries(directives)
    .map(([name, sources]) => `${name} ${sources.join(' ')}`)
    .join('; ')
}

/** Empty and relative settings name no origin. */
function originsOf(urls: readonly string[]): string[] {
  return [...new Set(urls.filter((url) => URL.canParse(url)).map((url) => new URL(url).origin))]
}
