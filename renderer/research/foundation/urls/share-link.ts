import { withApiOrigin } from '../requests/api-url'

export const isShareToken = (value: unknown): value is string =>
  typeof value === 'string' && /^[A-Za-z0-9_-]{43}$/.test(value)

/** The public URL of a shared factor analysis or, for any other kind, backtest. */
export function shareUrl(kind: string, token: string): string {
  if (!isShareToken(token)) throw new Error('分享链接无效')
  const path = withApiOrigin(`/yune/share/${kind === 'factor' ? 'factor' : 'backtest'}/${token}`)
  return new URL(path, window.location.href).href
}
