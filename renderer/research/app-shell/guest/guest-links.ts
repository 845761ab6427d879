/*
 * Builds the links by which a guest leaves for sign-in or registration. The site's origin comes
 * from the API address, or from the page if that has no web origin, and the return address depends
 * on whether the page itself is on that site.
 */
import { withApiOrigin } from '@/renderer/research/foundation/requests/api-url'
import { EDITION_LOGIN_URL, REGISTER_PATH } from '@/renderer/research/foundation/urls/login-paths'

/**
 * A file: page has the origin "null" as a string, which must not pass for a site.
 */
const webOrigin = ({ protocol, origin }: URL) => (protocol === 'http:' || protocol === 'https:' ? origin : undefined)

/** The site's sign-in and registration pages, with the way back to the research app. */
export function guestAuthLinks(edition: string, pageUrl: string = window.location.href) {
  const page = new URL(pageUrl)
  const siteOrigin = webOrigin(new URL(withApiOrigin('/'), page)) ?? webOrigin(page)
  const siteLink = (path: string) => (siteOrigin ? new URL(path, siteOrigin).href : withApiOrigin(path))
  if (edition === 'zwk') return { loginHref: siteLink(EDITION_LOGIN_URL), registerHref: siteLink(REGISTER_PATH) }

  const isOnSite = siteOrigin !== undefined && webOrigin(page) === siteOrigin
  // Encoded, so that the page's own query stays inside the redirect value.
  const returnQuery = `?redirect=${encodeURIComponent(isOnSite ? pageUrl : siteLink('/yune/'))}`
  return {
    loginHref: siteLink(EDITION_LOGIN_URL === '/login' ? `/login${returnQuery}` : EDITION_LOGIN_URL),
    registerHref: siteLink(`/login/register${returnQuery}`),
  }
}
