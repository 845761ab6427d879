/*
 * Works out what a chip for a public web link shows: its host, a name and the icon addresses to
 * try. A record from the run's sources is first matched to the link's URL, and that record's name
 * and icon then go ahead of what the link's own text and host can give.
 */
import { textOf } from '@/renderer/research/conversation-engine/runs/values'
import { isRecord } from '@/renderer/utils/values'
import { WEB_URL } from './link-target'
import { hostOf, publicHttpUrl } from './public-url'

export interface WebsiteSource {
  url: string
  site_name?: string
  site_icon_url?: string
}

/** Link texts that say nothing about the site. */
const GENERIC_LINK_TEXTS = new Set([
  ...['link', 'website', 'web page', 'source', 'original source', 'read more', 'learn more', 'click', 'click here'],
  ...['open', 'here', 'visit', 'official website', 'official page'],
  ...['网页', '网站', '来源', '链接', '点击', '点击查看', '点击这里', '访问网站', '官方网站', '官方页面', '了解更多'],
  ...['原文', '原文链接', '原文連結', '阅读原文', '閱讀原文', '查看原文'],
])

/** The run's record of the same page, or else of the same site. */
export function findWebsiteSource(url: URL, sources: readonly unknown[] = []): WebsiteSource | undefined {
  // A record without a public URL stays in the list with "at" undefined, and the optional chaining
  // below passes over it.
  const known = sources.filter(isRecord).map((source) => ({ source, at: publicHttpUrl(textOf(source.url) ?? '') }))
  // The same page anywhere in the list wins over an earlier record that shares only the host.
  const found = known.find(({ at }) => at?.href === url.href) ?? known.find(({ at }) => at?.hostname === url.hostname)
  if (!found?.at) return undefined
  const { site_name, site_icon_url } = found.source
  return { url: found.at.href, site_name: textOf(site_name), site_icon_url: textOf(site_icon_url) }
}

export function describeSite(href: string, text: string, source?: WebsiteSource) {
  const host = hostOf(new URL(href))
  const words = text.trim().replace(/\s+/g, ' ').toLowerCase()
  // The text "  Click   HERE " becomes "click here", so without a recorded site name the host is
  // the name.
  const saysNothing = words === '' || GENERIC_LINK_TEXTS.has(words) || WEB_URL.test(words)
  const ownIcon = publicHttpUrl(source?.site_icon_url ?? '')
  return {
    host,
    name: source?.site_name?.trim() || (saysNothing ? host : text),
    icons: [...(ownIcon?.protocol === 'https:' ? [ownIcon.href] : []), `https://${host}/favicon.ico`],
  }
}
