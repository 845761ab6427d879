import { WEB_URL } from './link-target'

const FOR_ANOTHER_APP = /^(?:mailto|tel|ircs?|xmpp):/i

/**
 * Handles a click on an ordinary link of a rendered text. The client routes by the URL's fragment, so a link that may be
 * relative ("http:#/chat" too) must never reach the web view: an answer could open any page or send a prompt with it.
 */
export function onLinkClick(event: MouseEvent): void {
  const root = event.currentTarget as HTMLElement
  const href = (event.target as Element).closest('a')?.getAttribute('href')
  const isActivation = event.type === 'click' || event.button === 1
  if (href == null || !isActivation || FOR_ANOTHER_APP.test(href)) return

  event.preventDefault()
  if (WEB_URL.test(href)) window.open(href, '_blank', 'noopener,noreferrer')
  else if (href.startsWith('//') && URL.canParse(`https:${href}`)) {
    window.open(`https:${href}`, '_blank', 'noopener,noreferrer')
  } else if (/^#[^/]/.test(href)) {
    root.querySelector(`#${CSS.escape(href.slice(1))}`)?.scrollIntoView({ block: 'nearest' })
  }
}
