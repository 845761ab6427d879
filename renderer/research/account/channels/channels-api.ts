import { DELETE, path, post } from '@/renderer/research/foundation/endpoints/endpoint-helpers'
import { reader } from '@/renderer/research/foundation/endpoints/readers/reader'
import { expectLists, expectRecord } from '@/renderer/research/foundation/endpoints/responses'
import { invalidResponseError } from '@/renderer/research/foundation/requests/core'
import { jsonRequest, type RequestOptions } from '@/renderer/research/foundation/requests/request-variants'

export interface ChannelConnection {
  provider: string
  /** "connected", "disconnected", "error", "expired" or a pending login status. */
  status: string
  login_id?: string | null
  has_credentials?: boolean
  /** The link waits for the user to send `pairing_command` to the bot. */
  requires_pairing?: boolean
  pairing_command?: string | null
  /** False when the service has no configuration for this provider. */
  enabled?: boolean
  error?: string | null
}

/** One QR login attempt. */
export interface ChannelLogin {
  id: string
  status: string
  qr_url?: string | null
  /** Seconds until the next status request. */
  interval?: number | null
  error?: string | null
}

const readConnection = reader<ChannelConnection>({ texts: 'pairing_command', scalars: 'login_id' })
const readLogin = reader<ChannelLogin>({ texts: 'qr_url', scalars: 'id' })

const PENDING_STATUSES = ['connecting', 'scanned', 'need_verifycode', 'starting']

export const isPendingLogin = (status: string): boolean => PENDING_STATUSES.includes(status)

/** A login that waits for a scan, a code or the pairing command. */
export const isLinking = (entry: ChannelConnection): boolean => isPendingLogin(entry.status) || !!entry.requires_pairing

export const isLinked = (entry: ChannelConnection): boolean => entry.status === 'connected' || !!entry.has_credentials

const TEXTS = { fallback: '渠道请求失败，请稍后重试。', timeoutMessage: '渠道请求超时，请稍后重试。' }

const channelRequest = (url: string, options: RequestOptions = {}) => jsonRequest(url, options, TEXTS)

/** Without its id and status a login could neither be polled nor explained. */
async function loginRequest(url: string, options?: RequestOptions): Promise<ChannelLogin> {
  const login = await expectRecord(channelRequest(url, options), readLogin)
  if (!login.status || (!login.id && isPendingLogin(login.status))) throw invalidResponseError()
  return login
}

export const channelsApi = {
  list: () => expectLists<{ channels: ChannelConnection[] }>(channelRequest('/channels'), { channels: readConnection }),
  login: (provider: string) => loginRequest(path`/channels/${provider}/login`, post({})),
  loginStatus: (loginId: string) => loginRequest(path`/channels/logins/${loginId}`),
  verify: (loginId: string, code: string) => loginRequest(path`/channels/logins/${loginId}/verify`, post({ code })),
  disconnect: (provider: string) => channelRequest(path`/channels/${provider}`, DELETE),
}
