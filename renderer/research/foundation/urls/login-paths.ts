import { settings } from '@/renderer/utils/settings'
import { isOverseasBuild } from '../edition'
import { PLACEHOLDER_ORIGIN } from './research-url'

const RETURN_KEY = 'redirectUrl'
const returnTo = `?${RETURN_KEY}=${settings.loginRedirectToken}`
const CONTROL_OR_BACKSLASH = /[\u0000-\u001f\u007f\\]/

export const LOGIN_PATH = `/auth/login${returnTo}`
export const REGISTER_PATH = `/auth/register${returnTo}`

/**
 * Accepts only a site-relative path that leads back to the research app; anything else gives the default login path.
 */
export function normalizeLoginPath(value: unknown): string {
  const text = String(value ?? '')
  if (CONTROL_OR_BACKSLASH.test(text) || !/^\/(?!\/)/.test(text)) return LOGIN_PATH
  let url: URL
  try {
    url = new URL(text, PLACEHOLDER_ORIGIN)
  } catch {
    // Not a valid URL.
    return LOGIN_PATH
  }
  if (url.origin !== PLACEHOLDER_ORIGIN) return LOGIN_PATH
  if (url.searchParams.get(RETURN_KEY)) return text
  url.searchParams.set(RETURN_KEY, settings.loginRedirectToken)
  return text.split(/[?#]/, 1)[0] + url.search + url.hash
}

export const EDITION_LOGIN_URL = isOverseasBuild
  ? normalizeLoginPath(settings.overseasLoginUrl)
  : settings.loginUrl || '/login'
