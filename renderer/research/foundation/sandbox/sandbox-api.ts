/*
 * Reads, prewarms and configures the sandbox through one request helper that sets the Accept
 * header and the failure texts. Each method checks the untyped response before it returns and
 * throws the same message when the shape is wrong. An idle time below a minute is raised when it
 * comes from the service, but refused before sending when it comes from the caller.
 */
import { isRecord } from '@/renderer/utils/values'
import { loginRequest, type RequestOptions } from '../requests/request-variants'
import { isIdleSeconds, isSandboxInfo, MAX_IDLE_SECONDS, type SandboxInfo } from './sandbox-info'

const INVALID_RESPONSE = '沙箱响应格式无效。'
const FAILURE = {
  fallback: '沙箱请求失败，请稍后重试。',
  timeoutMessage: '沙箱请求超时，请稍后重试。',
  unreadable: INVALID_RESPONSE,
}
const MIN_IDLE_SECONDS = 60

/**
 * The headers come after the spread, so those in options are replaced, not merged.
 */
const sandboxRequest = (path: string, options: RequestOptions = {}): Promise<unknown> =>
  loginRequest(path, { ...options, headers: { Accept: 'application/json' } }, FAILURE)

const shownIdleSeconds = (seconds: number) => Math.max(seconds, MIN_IDLE_SECONDS)

/** The environment in which the user's agent runs execute. */
export const sandboxApi = {
  async get(signal?: AbortSignal): Promise<SandboxInfo> {
    const info = await sandboxRequest('/sandbox', { signal })
    if (!isSandboxInfo(info)) throw new Error(INVALID_RESPONSE)
    return { ...info, idle_seconds: shownIdleSeconds(info.idle_seconds) }
  },

  /** Starts the sandbox ahead of use. Callers may ignore a failure. */
  async prewarm(request: { session_id?: string } = {}): Promise<{ accepted: true }> {
    const result = await sandboxRequest('/sandbox/prewarm', { method: 'POST', body: JSON.stringify(request) })
    if (!isRecord(result) || result.accepted !== true) throw new Error(INVALID_RESPONSE)
    return { accepted: true }
  },

  async updateIdleSeconds(seconds: number, signal?: AbortSignal): Promise<{ idle_seconds: number }> {
    if (!Number.isInteger(seconds) || seconds < MIN_IDLE_SECONDS || seconds > MAX_IDLE_SECONDS) {
      throw new Error('空闲时间必须是 60 到 3600 秒的整数。')
    }
    const body = JSON.stringify({ idle_seconds: seconds })
    const result = await sandboxRequest('/user/config/sandbox', { method: 'PUT', body, signal })
    // The service may answer with less than a minute, since isIdleSeconds accepts 0 to 3600; 30
    // passes here and is returned as 60.
    if (!isRecord(result) || !isIdleSeconds(result.idle_seconds)) throw new Error(INVALID_RESPONSE)
    return { idle_seconds: shownIdleSeconds(result.idle_seconds as number) }
  },
}
