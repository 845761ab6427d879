import { httpDelete, httpPost, httpPut, type RequestOptions } from '@/renderer/shell/http'

/**
 * A command locks its dialog, or covers the window and the emergency stop with it, so it must end. The limit is well
 * above the longest wait that the backend is asked for, the 30 s of a connection.
 */
const COMMAND_LIMIT = { timeout: 45_000 }

export const postCommand = <Data = unknown>(url: string, data?: unknown, options?: RequestOptions) =>
  httpPost<Data>(url, data, { ...COMMAND_LIMIT, ...options })

export const putCommand = (url: string, data?: unknown, options?: RequestOptions) =>
  httpPut(url, data, { ...COMMAND_LIMIT, ...options })

export const deleteCommand = (url: string, data?: unknown, options?: RequestOptions) =>
  httpDelete(url, data, { ...COMMAND_LIMIT, ...options })
