/** A message between the research layout and the research app; its type begins with "corvane:". */
export interface HostMessage {
  type: string
  [field: string]: unknown
}

type HostEventHandler = (message: HostMessage) => void

interface EmbedModeState {
  active: boolean
  apiOrigin: string | null
  apiBaseOverride: string | null
  onUnauthorized: (() => void) | null
  onHostEvent: HostEventHandler | null
}

/** How the research side finds its server and its host. Written here only, read by the research side at each use. */
export const embedModeState: EmbedModeState = {
  active: false,
  apiOrigin: null,
  apiBaseOverride: null,
  onUnauthorized: null,
  onHostEvent: null,
}

const withoutTrailingSlash = (address: string) => address.replace(/\/$/, '')

/** Fields not given keep their earlier values. */
export function configureEmbedMode(options: {
  apiOrigin?: string
  apiBase?: string
  onUnauthorized?: () => void
}): void {
  embedModeState.active = true
  if (options.apiOrigin) embedModeState.apiOrigin = withoutTrailingSlash(options.apiOrigin)
  if (options.apiBase) embedModeState.apiBaseOverride = withoutTrailingSlash(options.apiBase)
  if (options.onUnauthorized) embedModeState.onUnauthorized = options.onUnauthorized
}

export function setHostEventHandler(handler: HostEventHandler | null): void {
  embedModeState.onHostEvent = handler
}
