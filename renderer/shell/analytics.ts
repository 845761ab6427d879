/*
 * Reports page views and the signed-in user to the umami script, which loads asynchronously and
 * may be absent. Calls made before it is ready are held in module state: page views in a queue,
 * the identity in a single slot where the latest one wins. One load listener then sends the
 * identity first and the views after it, in order. Performance events, which the script raises
 * itself, pass through a global hook that replaces their URL.
 */
import { settings } from '@/renderer/utils/settings'

interface AnalyticsScript {
  track(describe: (defaults: Record<string, unknown>) => Record<string, unknown>): void
  identify(id: string): void
}

declare global {
  var umami: AnalyticsScript | undefined

  var umamiBeforeSend: typeof rewriteEvent | undefined
}

interface PageView {
  url: string
  title?: string
}

const waitingViews: PageView[] = []
/** An empty string is a reset; undefined = nothing to send. */
let pendingIdentity: string | undefined
/**
 * The last identity handed to the script; comparing with it prevents repeats and tells whether a
 * reset has anything to undo.
 */
let sentIdentity = ''
let waitsForScript = false

/** Pages are files inside the install folder, so the route is reported as their URL. */
function rewriteEvent(type: string, payload: Record<string, unknown>): Record<string, unknown> {
  // Other events keep their payload object, as `sendPageView` has already set the URL. For
  // performance, the hash `#/notice?a=1` becomes `/notice?a=1`, and an empty hash becomes `/`.
  if (type !== 'performance') return payload
  return { ...payload, url: location.hash.slice(1) || '/', hostname: settings.analyticsHostname }
}
globalThis.umamiBeforeSend = rewriteEvent

/** Remote code in a page that has the bridge: loaded only when the build configures its URL. */
export function loadAnalyticsScript(): void {
  if (!settings.analyticsScript) return
  const script = document.createElement('script')
  script.async = true
  script.src = settings.analyticsScript
  script.dataset.websiteId = settings.analyticsSiteId
  script.dataset.autoPageview = 'false'
  script.dataset.performance = 'true'
  script.dataset.beforeSend = 'umamiBeforeSend'
  document.head.append(script)
}

const scriptTag = () => document.querySelector('script[data-website-id]')

function whenScriptLoads(): void {
  const script = scriptTag()
  if (!script || waitsForScript) return
  // However many calls arrive before the load, one listener is added; a second would be redundant.
  waitsForScript = true
  script.addEventListener(
    'load',
    () => {
      waitsForScript = false
      flushIdentity()
      waitingViews.splice(0).forEach(sendPageView)
    },
    { once: true },
  )
}

function sendPageView({ url, title }: PageView): void {
  // The script's defaults are spread first so that the route and the configured hostname override
  // them.
  globalThis.umami?.track((defaults) => ({
    ...defaults,
    url,
    hostname: settings.analyticsHostname,
    ...(title && { title }),
  }))
}

function flushIdentity(): void {
  if (pendingIdentity === undefined || !globalThis.umami) return
  const identity = pendingIdentity
  // Emptied before the comparison, so that a repeated identity is used up as well.
  pendingIdentity = undefined
  if (identity === sentIdentity) return
  globalThis.umami.identify(identity)
  sentIdentity = identity
}

export function trackPageView(url: string, title?: string): void {
  if (globalThis.umami) return sendPageView({ url, title })
  // Without a tag no load event would ever empty the queue, so the view is dropped.
  if (!scriptTag()) return
  waitingViews.push({ url, title })
  whenScriptLoads()
}

export function identifyAnalyticsUser(userId: string): void {
  const id = userId.trim()
  if (!id) return
  pendingIdentity = `corvane:${id}`
  flushIdentity()
  if (!globalThis.umami) whenScriptLoads()
}

export function resetAnalyticsUser(): void {
  // Before any identity was sent, this also cancels a waiting one: signing in as 7 and out again
  // before the load sends nothing.
  pendingIdentity = sentIdentity ? '' : undefined
  flushIdentity()
  if (!globalThis.umami && pendingIdentity !== undefined) whenScriptLoads()
}

export function syncAnalyticsIdentity(userId: string | null): void {
  const id = userId?.trim()
  if (id && id !== '0') identifyAnalyticsUser(id)
  else resetAnalyticsUser()
}
