import axios, { type AxiosRequestConfig } from 'axios'
import type { ApiEnvelope } from '@/common/envelope'
import { useGlobalLoading } from '@/renderer/ui/overlays/use-global-loading'
import { settings } from '@/renderer/utils/settings'
import { NOT_SENT, sendBackendCommand } from './backend-command'
import { signOutEverywhere } from './auth/sign-out'
import { getToken } from './auth/stored-login'

export interface RequestOptions extends AxiosRequestConfig {
  /** Shows the loading overlay during the request; a string replaces its default text. */
  showLoading?: boolean | string
  /** Resolves with {status, headers, data} instead of the body; for downloads. */
  returnFullResponse?: boolean
  /** A 401 response only rejects and does not sign the user out. */
  skipAuthLogout?: boolean
}

export interface HttpResponse<Body> {
  status: number
  headers: Record<string, unknown>
  data: Body
}

/** What every request rejects with. An aborted one has the code "ERR_CANCELED" and the name "CanceledError". */
export interface HttpRequestError extends Error {
  code?: string
  /**
   * Of a command: whether it was refused by a response or never left the client. It may have been carried out when the
   * service "broke" at it, which is a response too, or when nothing is known.
   */
  outcome: 'refused' | 'broke' | 'not sent' | 'unknown'
  response?: { status: number; data: unknown }
}

const BACKEND = `http://127.0.0.1:${settings.ports.backend}`
const API_BASE_BY_PREFIX = [
  ['/velkoApi', settings.siteOrigin],
  ['/api', BACKEND],
  ['/agentApi', getAgentApiBase()],
] as const

export function resolveBaseUrl(path: string): string {
  return API_BASE_BY_PREFIX.find(([prefix]) => path.startsWith(prefix))?.[1] ?? settings.siteOrigin
}

export function getAgentApiBase(): string {
  return `http://127.0.0.1:${settings.ports.agent}`
}

const transport = axios.create({ headers: { 'Content-Type': 'application/json', 'tidewheel-auth': '2' } })

export function isHttpRequestError(error: unknown): error is HttpRequestError {
  return axios.isAxiosError(error)
}

export const isLoginRefused = (error: unknown) => isHttpRequestError(error) && error.response?.status === 401

/** Replaces the English messages of axios, which are meant for developers. */
function userMessageOf({ code, response }: HttpRequestError): string {
  if (response) return `服务异常（HTTP ${response.status}）`
  return code === 'ECONNABORTED' ? '服务响应超时，请稍后重试' : '网络异常，请检查网络连接'
}

function outcomeOf({ code, response }: HttpRequestError): HttpRequestError['outcome'] {
  if (response) return response.status >= 500 || response.status === 408 ? 'broke' : 'refused'
  return code === NOT_SENT ? 'not sent' : 'unknown'
}

/** Errors are logged whole, and a request holds the login token and at times a broker's password. */
function dropRequest(error: HttpRequestError): void {
  const { response } = error
  Object.assign(error, {
    config: undefined,
    request: undefined,
    response: response && { status: response.status, data: response.data },
  })
}

/** The HTTP client of the shell and the trading pages. Callers check the envelope's code themselves. */
export function httpClient<Body>(request: RequestOptions & { returnFullResponse: true }): Promise<HttpResponse<Body>>
export function httpClient<Body = ApiEnvelope>(request: RequestOptions): Promise<Body>
export async function httpClient(request: RequestOptions): Promise<unknown> {
  const { showLoading, returnFullResponse, skipAuthLogout, ...config } = request
  const token = getToken()
  const hideLoading = showLoading && useGlobalLoading().show(showLoading === true ? undefined : showLoading)
  const baseURL = config.url ? resolveBaseUrl(config.url) : config.baseURL
  const isCommand = baseURL === BACKEND && (config.method ?? 'get').toLowerCase() !== 'get'
  try {
    const response = await transport.request({
      ...config,
      baseURL,
      ...(isCommand && { adapter: sendBackendCommand }),
      headers: { ...config.headers, ...(token && { Authorization: token }) },
    })
    return returnFullResponse ? response : response.data
  } catch (error) {
    if (!isHttpRequestError(error)) throw error
    dropRequest(error)
    error.outcome = outcomeOf(error)
    if (error.code === 'ERR_CANCELED') throw error
    // A request of an earlier login, or of none, says nothing about the present one.
    const isOwnToken = token !== '' && token === getToken()
    if (isLoginRefused(error) && isOwnToken && !skipAuthLogout) signOutEverywhere()
    error.message = userMessageOf(error)
    throw error
  } finally {
    if (hideLoading) hideLoading()
  }
}

export function httpGet<Data = unknown>(url: string, params?: object, options?: RequestOptions) {
  return httpClient<ApiEnvelope<Data>>({ url, method: 'get', params, ...options })
}

export function httpPost<Data = unknown>(url: string, data?: unknown, options?: RequestOptions) {
  return httpClient<ApiEnvelope<Data>>({ url, method: 'post', data, ...options })
}

export function httpPut<Data = unknown>(url: string, data?: unknown, options?: RequestOptions) {
  return httpClient<ApiEnvelope<Data>>({ url, method: 'put', data, ...options })
}

export function httpDelete<Data = unknown>(url: string, data?: unknown, options?: RequestOptions) {
  return httpClient<ApiEnvelope<Data>>({ url, method: 'delete', data, ...options })
}
